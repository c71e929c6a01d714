/**
 * Does to the page what a browser's translation does, now and whenever the page changes: `<font>` elements
 * take the place of all texts. The words stay as they are, so that tests find them.
 */
export function translatePage(): void {
  const isText = (node: Node): node is Text => node.nodeType === Node.TEXT_NODE;

  function translate(text: Text): void {
    if (!text.data.trim() || text.parentElement?.closest('font, script, style, textarea, title'))
      return;
    const outer = document.createElement('font');
    outer.appendChild(document.createElement('font')).textContent = text.data;
    text.replaceWith(outer);
  }

  function translateIn(node: Node): void {
    if (isText(node)) translate(node);
    else node.childNodes.forEach(translateIn);
  }

  new MutationObserver((changes) => {
    for (const { target, addedNodes } of changes) [target, ...addedNodes].forEach(translateIn);
  }).observe(document, { subtree: true, childList: true, characterData: true });
  translateIn(document);
}
