/** In milliseconds: nothing is painted of a page that is out of sight. */
const AT_MOST = 300;

/** Done once what is drawn now is on screen. What nobody sees comes behind it. */
export function painted(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, AT_MOST);
  });
}
