/** One logged request and the server's reply. */
import { html, render } from 'lit-html';
import type { LoggedRequest } from '../../core/requests/request-log.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { fact } from '../../kit/views/facts.ts';
import './logs.css';
import markup from './bckg-actions-details-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageBckgActionsDetails: { readonly request: LoggedRequest };
  }
}

export function pageBckgActionsDetailsLoaded({ args }: OpenPage<'pageBckgActionsDetails'>): void {
  const { url, response } = args.request;
  render(
    html`<dl class="facts">${fact('Request: ', url)} ${fact('Server response: ', response)}</dl>`,
    getDOM('activityDetailsBody'),
  );
}
