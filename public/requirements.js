/**
 * Says why the client can't start here: the browser is too old, or the address has no https. Old browsers
 * must be able to read this file.
 *
 * The service worker begins with it, too, and fails then. So a phone whose browser is too old for a new version
 * keeps the one that it has, and the work on it.
 */
(function () {
  // The newest built-ins that the client uses, and the first browsers that have them all. README names these, too.
  var NEEDED = ['AbortSignal.any', 'Map.groupBy', 'Promise.withResolvers', 'URL.canParse'];
  var isWorker = typeof document === 'undefined';
  // Workers have no elements.
  if (!isWorker) NEEDED.push('Element.prototype.checkVisibility');
  var TOO_OLD =
    'This browser is too old. Vantro needs at least iOS 17.4, Chrome 120, Firefox 124 or Samsung Internet 25.';
  var NO_HTTPS = 'Vantro only works at an address that begins with https.';

  /** @param {string} path */
  function isThere(path) {
    return path.split('.').reduce(function (owner, name) {
      return owner && /** @type {Record<string, unknown>} */ (owner)[name];
    }, /** @type {unknown} */ (self));
  }

  var why = !NEEDED.every(isThere) ? TOO_OLD : self.isSecureContext ? '' : NO_HTTPS;
  if (!why) return;
  if (isWorker) throw new Error(why);
  var words = document.createElement('p');
  words.id = 'cannotStart';
  words.textContent = why;
  // Trying again would not help.
  var notLoaded = /** @type {HTMLElement} */ (document.getElementById('notLoaded'));
  /** @type {Node} */ (notLoaded.parentNode).replaceChild(words, notLoaded);
})();
