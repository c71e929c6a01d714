import type { Page } from '@playwright/test';

/** Equipment and the codes on machines and doors. */
export class EquipmentScreens {
  readonly #page: Page;
  readonly name;

  constructor(page: Page) {
    this.#page = page;
    /** The name of the open record. */
    this.name = page.locator('#txtNameEq2');
  }

  /** Scans from the main menu. The code is typed, since no camera sees it. */
  async scan(code: string): Promise<void> {
    await this.#page.getByRole('button', { name: 'Scan Code' }).click();
    await this.type(code);
  }

  async type(code: string): Promise<void> {
    await this.#page.getByLabel('Code', { exact: true }).fill(code);
    await this.#page.getByRole('button', { name: 'Use Code' }).click();
  }

  async choose(label: string, option: string): Promise<void> {
    await this.#page.getByRole('combobox', { name: label }).selectOption({ label: option });
  }

  async tap(button: string): Promise<void> {
    await this.#page.getByRole('button', { name: button, exact: true }).click();
  }

  async backToMenu(): Promise<void> {
    await this.#page.locator('#mainTileMenuMain').click();
    await this.#page.getByRole('button', { name: 'Scan Code' }).waitFor();
  }
}
