/*
 * Fills in and sends the form of a new work order. After open, the fields can be chosen and a
 * photo added, and create sends the form; it doesn't wait for a result, so the test must check
 * that itself.
 */
import type { Locator, Page } from '@playwright/test';

/** The form of a new work order. */
export class NewWorkOrderScreen {
  readonly #page: Page;
  readonly building: Locator;
  readonly details: Locator;

  constructor(page: Page) {
    this.#page = page;
    this.building = page.getByLabel('BUILDING');
    this.details = page.getByLabel('DETAILS');
  }

  /** From the main menu. */
  async open(): Promise<void> {
    await this.#page.getByRole('button', { name: 'Work Orders' }).click();
    await this.#page.getByRole('button', { name: 'New Work Order' }).click();
  }

  /** In a field with few rows, or in the search that a long one opens. */
  async choose(label: string, row: string): Promise<void> {
    const field = this.#page.locator('.field').filter({ hasText: label }).first();
    const list = field.locator('select');
    const button = field.locator('button');
    // Whether the field is a select or a button is known only once it is drawn. isVisible answers
    // at once without waiting, so asking it too early would take the wrong branch.
    await list.or(button).waitFor();
    if (await list.isVisible()) {
      await list.selectOption({ label: row });
      return;
    }
    await button.click();
    await this.#page.getByRole('searchbox').fill(row);
    // A search may leave several rows that contain the text; the first is taken.
    await this.#page.locator('dialog.search li button').filter({ hasText: row }).first().click();
  }

  async takePhoto(comment: string): Promise<void> {
    await this.#page.getByRole('button', { name: 'Add Photo' }).click();
    await this.#page.getByRole('button', { name: 'Take Camera Photo' }).click();
    await this.#page.getByRole('button', { name: 'Take Photo' }).click();
    await this.#page.getByLabel('COMMENT').fill(comment);
    await this.#page.getByRole('button', { name: 'Save', exact: true }).click();
  }

  async create(): Promise<void> {
    await this.#page.getByRole('button', { name: 'Create Work Order' }).click();
  }
}
