/**
 * Those who want to be told one kind of news. A listener ends with its signal, and one that throws
 * keeps nobody else from hearing: its error reaches the error log like any other that nobody handled.
 */
export class Listeners<News = void> {
  readonly #target = new EventTarget();

  add(listener: (news: News) => void, signal?: AbortSignal): void {
    this.#target.addEventListener(
      'news',
      (event) => listener((event as CustomEvent<News>).detail),
      signal ? { signal } : {},
    );
  }

  tell(news: News): void {
    this.#target.dispatchEvent(new CustomEvent('news', { detail: news }));
  }
}
