/**
 * Keeps the client right while the browser translates it. Then `<font>` elements stand in the place of texts.
 * lit-html doesn't know, and
 *
 * - changes a text by setting the `data` of the node in its place: a `<font>` gives way to the new text;
 * - removes what a `${…}` has drawn up to the text that follows in the template: an empty text, which no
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
