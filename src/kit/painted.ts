/** In milliseconds: browsers don't paint a page that is out of sight. */
const AT_MOST = 300;

/** Resolves once the latest changes are on screen. What the user doesn't see can be done after it. */
export function painted(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, AT_MOST);
  });
}
