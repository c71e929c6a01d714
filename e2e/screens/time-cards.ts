import type { Locator, Page } from '@playwright/test';

/** The week's time card, as an employee fills it in. */
export class TimeCardScreen {
  readonly #page: Page;
  readonly calendar: Locator;
  /** The days of the week on screen, the first one first. */
  readonly days: Locator;
  readonly day: Locator;

  constructor(page: Page) {
    this.#page = page;
    this.calendar = page.locator('#calendarTCrd');
    this.days = page.locator('#weekTableTCrd > button');
    this.day = page.locator('#timeDetailsSection1');
  }

  /** From the main menu. */
  async open(): Promise<void> {
    await this.#page.getByRole('button', { name: 'Time Cards' }).click();
    await this.day.waitFor();
  }

  hours(type: string): Locator {
    return this.day.getByRole('group', { name: type }).getByLabel('Hours');
  }

  comment(type: string): Locator {
    return this.day.getByLabel(`Comment for ${type}`);
  }

  async tap(button: string): Promise<void> {
    await this.#page.getByRole('button', { name: button, exact: true }).click();
  }
}
