/// <reference types="trusted-types" />
/**
 * Markup that is part of the build becomes elements here, and nowhere else.
 * Whatever comes from people or the server is drawn with lit-html, as text.
 */
const policy = window.trustedTypes?.createPolicy('markup', { createHTML: (markup) => markup });

export function fragment(markup: string): DocumentFragment {
  const template = document.createElement('template');
  template.innerHTML = (policy?.createHTML(markup) ?? markup) as string;
  return document.importNode(template.content, true);
}
