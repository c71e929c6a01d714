/**
 * The elements that stay while pages change: the page's container, the line of news below it, and the tabs.
 */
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
