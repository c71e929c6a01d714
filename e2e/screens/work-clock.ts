import type { Locator, Page } from '@playwright/test';

/** The work clock of the open record. */
export class WorkClock {
  readonly #page: Page;
  /** Its time, what it does, and its buttons. */
  readonly pane: Locator;

  constructor(page: Page, name: 'Wo' | 'PM' | 'Insp' = 'Wo') {
    this.#page = page;
    this.pane = page.locator(`#li${name}TimeTracking`);
  }

  async tap(button: string): Promise<void> {
    await this.pane.getByRole('button', { name: button, exact: true }).click();
  }

  /** Once it has stopped. */
  async correct(minutes: number): Promise<void> {
    const recorded = this.#page.getByRole('group', { name: 'Recorded Time' });
    await recorded.getByLabel('Hours').fill('');
    await recorded.getByLabel('Minutes').fill(String(minutes));
  }
}
