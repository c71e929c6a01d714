/*
 * Goes from the main menu to the tenants of a building and into one of them, whose tabs hold work
 * orders, notes and documents. The steps that change the page mostly end by waiting for something
 * on the next one, so that calls can follow each other directly.
 */
import { expect, type Locator, type Page } from '@playwright/test';

type Tab = 'Dashboard' | 'Work Orders' | 'Contacts' | 'Documents' | 'Notes';

/** The tenants of a building, and one of them. */
export class TenantScreens {
  readonly #page: Page;
  readonly rows: Locator;
  readonly workOrders: Locator;
  readonly notes: Locator;
  readonly documents: Locator;

  constructor(page: Page) {
    this.#page = page;
    // Leaves out entries of the list with the class guide, so that counts and first() see only the
    // others.
    this.rows = page.locator('#tenantList > li:not(.guide)');
    this.workOrders = page.locator('#tenantDetWOListContent > li');
    this.notes = page.locator('#tenantDetNotesHistory > li');
    this.documents = page.locator('#tenantDetOtherDocsBlock > li');
  }

  /** From the main menu, for the first time. */
  async openRoster(building: string): Promise<void> {
    await this.#page.getByRole('button', { name: 'Tenant Center' }).click();
    await this.#page.getByRole('combobox').selectOption({ label: building });
    await expect(this.rows.first()).toBeVisible();
  }

  async open({ name }: { readonly name: string }): Promise<void> {
    // The whole text must match, since a name may be part of a longer one and Playwright refuses
    // to click when several elements fit.
    await this.rows.getByText(name, { exact: true }).click();
    await expect(this.#page.getByRole('heading', { name })).toBeVisible();
  }

  async show(tab: Tab): Promise<void> {
    // Looks in the footer only, as a button elsewhere on the page may contain the same words.
    await this.#page.locator('#tenantDetailsFooter').getByRole('button', { name: tab }).click();
  }

  async takeNote(text: string): Promise<void> {
    await this.#page.getByRole('button', { name: 'Take a Note' }).click();
    await this.#page.getByRole('textbox', { name: 'Note' }).fill(text);
    await this.#page.getByRole('button', { name: 'Save new note' }).click();
    // The button is back once the editor has closed, which shows that saving is through.
    await expect(this.#page.getByRole('button', { name: 'Take a Note' })).toBeVisible();
  }

  async takePhoto(comment: string): Promise<void> {
    await this.#page.getByRole('button', { name: 'Add a Photo' }).click();
    await this.#page.getByRole('button', { name: 'Take Camera Photo' }).click();
    await this.#page.getByRole('button', { name: 'Take Photo' }).click();
    await this.#page.getByLabel('COMMENT').fill(comment);
    // Checked after the comment was filled in, when the photo's page is surely open. Any earlier
    // it would pass simply because nothing was drawn yet.
    await expect(this.#page.getByText('Display to Tenant')).toBeHidden();
    await this.#page.getByRole('button', { name: 'Save', exact: true }).click();
    await expect(this.#page.getByRole('button', { name: 'Add a Photo' })).toBeVisible();
  }
}
