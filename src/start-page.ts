import markup from './start-page.html?raw';

export { markup };
