import { expect, type Locator, type Page } from '@playwright/test';

/** A change that the server doesn't have, as its author reads it. */
export class ChangePage {
  readonly #page: Page;
  readonly body: Locator;
  readonly #entered: Locator;

  constructor(page: Page) {
    this.#page = page;
    this.body = page.locator('#transactDetailsBody');
    this.#entered = page.locator('#enteredData > div');
  }

  /** Expects each field with what was entered there. */
  async says(entered: Readonly<Record<string, string>>): Promise<void> {
    const all = Object.entries(entered).map(([label, value]) => `${label}${value}`);
    await expect(this.#entered.first()).toBeVisible();
    const lines = this.#entered.evaluateAll((rows) =>
      rows.map((row) => [...row.children].map(({ textContent }) => textContent!.trim()).join('')),
    );
    expect(await lines).toEqual(all);
  }

  async tap(button: 'Send once more' | 'Delete'): Promise<void> {
    await this.#page.getByRole('button', { name: button }).click();
  }
}
