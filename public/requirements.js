/**
 * Says why the client can't start here: the browser is too old, or the address has no https. Old browsers
 * must be able to read this file.
 */
(function () {
  // The newest built-ins that the client uses, and the first browsers that have them all. README names these, too.
  var NEEDED = [
    'AbortSignal.any',
    'Element.prototype.checkVisibility',
    'Map.groupBy',
    'Promise.withResolvers',
    'URL.canParse',
  ];
  var TOO_OLD =
    'This browser is too old. Vantro needs at least iOS 17.4, Chrome 120, Firefox 124 or Samsung Internet 25.';
  var NO_HTTPS = 'Vantro only works at an address that begins with https.';

  /** @param {string} path */
  function isThere(path) {
    return path.split('.').reduce(function (owner, name) {
      return owner && /** @type {Record<string, unknown>} */ (owner)[name];
    }, /** @type {unknown} */ (window));
  }

  var why = !NEEDED.every(isThere) ? TOO_OLD : window.isSecureContext ? '' : NO_HTTPS;
  if (!why) return;
  var words = document.createElement('p');
  words.id = 'cannotStart';
  words.textContent = why;
  // Trying again would not help.
  var notLoaded = /** @type {HTMLElement} */ (document.getElementById('notLoaded'));
  /** @type {Node} */ (notLoaded.parentNode).replaceChild(words, notLoaded);
})();
