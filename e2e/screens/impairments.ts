/*
 * Drives the impairment pages through one Playwright page: the list, the form of a new impairment
 * and the open record. The locators are built in the constructor but looked up in the page at each
 * use, so they may be made before their page is on screen. A new impairment is filled in by begin
 * and then plan, on the same form; sending it is left to the caller, through tap.
 */
import type { Locator, Page } from '@playwright/test';
import { localText } from '../../src/kit/controls/moments.ts';

/** The list of impairments, a new one, and one that is out of service. */
export class ImpairmentScreens {
  readonly #page: Page;
  readonly rows: Locator;
  readonly details: Locator;
  readonly comments: Locator;
  readonly history: Locator;

  constructor(page: Page) {
    this.#page = page;
    this.rows = page.locator('#impList > li');
    this.details = page.locator('#impTop');
    this.comments = page.locator('#commentsListOnImpEditPage');
    this.history = page.locator('#historyListOnImpEditPage');
  }

  /** From the main menu. */
  async openList(): Promise<void> {
    await this.#page.locator('#liImpairments').click();
  }

  async show(status: string): Promise<void> {
    await this.#page.getByLabel('STATUS').selectOption(status);
  }

  async tap(button: string): Promise<void> {
    await this.#page.getByRole('button', { name: button, exact: true }).click();
  }

  /** Taps a button that looks disabled, but says what is missing. */
  async tryTo(button: string): Promise<void> {
    // Playwright's click waits until a button is enabled and would time out here. A key press has
    // no such wait, so the button is found by its disabled state and gets Enter instead.
    const dimmed = this.#page.getByRole('button', { name: button, exact: true, disabled: true });
    await dimmed.press('Enter');
  }

  async begin(building: string, type: string, system: string): Promise<void> {
    await this.tap('Create Impairment');
    await this.#page.locator('#ddNewImpBuilding').selectOption(building);
    await this.#page.locator('#ddNewImpType').selectOption(type);
    await this.#page.getByLabel('SYSTEMS').fill(system);
    await this.#page.getByLabel('DESCRIPTION').fill(`${system}, shut off`);
  }

  async plan(start: Date, hours: number): Promise<void> {
    // The phone may be in another time zone.
    const offset = await this.#page.evaluate((at) => new Date(at).getTimezoneOffset(), +start);
    // Offsets are minutes, positive west of UTC. With the test at UTC (0) and the phone five hours
    // west (300), west is 300 * 60,000 ms, so a start at 12:00 is shifted to 07:00, the wall time
    // that the phone's field expects.
    const west = (offset - start.getTimezoneOffset()) * 60_000;
    const there = new Date(start.getTime() - west);
    await this.#page.locator('#txtNewImpStart').fill(localText(there, 'datetime-local'));
    await this.#page.locator('#txtNewImpDuration').getByLabel('Hours').fill(String(hours));
  }

  /** Ticks that everybody has been notified who must be. */
  async notifyAll(about: 'create' | 'restore' | 'extend'): Promise<number> {
    // The ids end in the purpose, such as _create. all() takes what is there at that moment
    // without waiting, so the switches must be on screen already; with none, the result is 0.
    const switches = await this.#page.locator(`.key-contacts [id$=_${about}]`).all();
    for (const one of switches) await one.check();
    return switches.length;
  }

  async extend(hours: number): Promise<void> {
    await this.#page.locator('#extendSectionHeader').click();
    await this.#page.locator('#txtEditImpDurationExtend').getByLabel('Hours').fill(String(hours));
  }

  /** Restores the system, after everybody was notified. */
  async restore(): Promise<void> {
    await this.#page.locator('#restoreSectionHeader').click();
    await this.notifyAll('restore');
    await this.tap('Restore');
  }

  async comment(text: string): Promise<void> {
    await this.#page.getByLabel('COMMENT', { exact: true }).fill(text);
    await this.tap('Add Comment');
  }
}
