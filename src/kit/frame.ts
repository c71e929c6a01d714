/** What stays while pages come and go: room for the page, the line of news below it, the tabs. */
import './look/look.css';

function part(tag: 'main' | 'div' | 'nav', id: string): HTMLElement {
  const element = document.createElement(tag);
  element.id = id;
  document.body.append(element);
  return element;
}

export const pageRoom = part('main', 'pages');
export const newsLine = part('div', 'news');
export const tabBar = part('nav', 'mainTileMenu');
