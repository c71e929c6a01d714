import { expect, type Locator, type Page } from '@playwright/test';

/** The questions of a section where they are answered. */
export class AnsweringScreen {
  readonly #page: Page;

  constructor(page: Page) {
    this.#page = page;
  }

  question(text: string): Locator {
    return this.#page.locator('.answer').filter({ hasText: text });
  }

  /** One of the buttons below a question, or a box. */
  async choose(question: string, choice: string): Promise<void> {
    await this.question(question).getByText(choice, { exact: true }).click();
  }

  async fill(question: string, text: string): Promise<void> {
    await this.question(question).getByRole('textbox').fill(text);
  }

  async takePhoto(question: string, comment: string): Promise<void> {
    await this.question(question).getByRole('button', { name: 'Add Photo' }).click();
    await this.#page.getByRole('button', { name: 'Take Camera Photo' }).click();
    await this.#page.getByRole('button', { name: 'Take Photo' }).click();
    await this.#page.locator('#txtPhotoComment').fill(comment);
    await this.#page.getByRole('button', { name: 'Save', exact: true }).click();
    await expect(this.question(question)).toContainText(comment);
  }

  /** Types the code, as from a torn label, and doesn't share the user's position. */
  async scan(question: string, code: string): Promise<void> {
    await this.question(question).getByRole('button', { name: 'Scan Location Code' }).click();
    await this.#page.getByRole('button', { name: 'DISAGREE' }).click();
    await this.#page.getByRole('textbox', { name: 'Code' }).fill(code);
    await this.#page.getByRole('button', { name: 'Use Code' }).click();
  }
}
