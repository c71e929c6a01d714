/**
 * Lets browsers translate the client. They put `<font>` elements in the place of texts, and lit-html doesn't know:
 *
 * - It changes a text by setting the `data` of the node in its place. So a `<font>` gives way to the new text.
 * - It removes what a `${…}` has drawn up to the text that follows in the template. So an empty text, which no
 *   browser translates, is put before that one, and stays.
 *
 * Must be imported before lit-html, which passes its `Template` to the functions named at the end.
 */

interface Template {
  createElement: (html: unknown, options?: unknown) => HTMLTemplateElement;
}

Object.defineProperty(HTMLFontElement.prototype, 'data', {
  set(this: HTMLFontElement, text: string) {
    this.replaceWith(text);
  },
});

function separateTexts(templates: Template): void {
  const create = templates.createElement;
  templates.createElement = (html, options) => {
    const template = create(html, options);
    const markers = document.createTreeWalker(template.content, NodeFilter.SHOW_COMMENT);
    while (markers.nextNode()) {
      const next = markers.currentNode.nextSibling;
      if (next instanceof Text && next.data.trim()) next.before('');
    }
    return template;
  };
}

Object.assign(globalThis, {
  litHtmlPolyfillSupport: separateTexts,
  litHtmlPolyfillSupportDevMode: separateTexts,
});
