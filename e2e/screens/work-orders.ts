/*
 * Plays the assignee of a work order: finds it in a list, opens it and works through its sections.
 * Most actions first call section, which unfolds the right part of the page and returns it, and
 * then look for fields and buttons inside it. Hold and closing lead to pages of their own, so
 * these wait for the heading before they go on. The signature is drawn with the mouse on a canvas.
 */
import { expect, type Locator, type Page } from '@playwright/test';

/** The lists of work orders, and one work order as its assignee works on it. */
export class WorkOrderScreens {
  readonly #page: Page;
  readonly rows: Locator;
  /** Issue, urgency and place of the open work order. */
  readonly summary: Locator;
  readonly details: Locator;
  readonly history: Locator;

  constructor(page: Page) {
    this.#page = page;
    this.rows = page.locator('#woList > li');
    this.summary = page.locator('#liMainInfoTop');
    this.details = page.locator('#liDetails');
    this.history = page.locator('#historyList');
  }

  /** From the main menu. */
  async openList(name: 'My Work Orders' | 'Unassigned Work Orders'): Promise<void> {
    await this.#page.getByRole('button', { name: 'Work Orders' }).click();
    await this.#page.getByRole('button', { name }).click();
    await expect(this.rows.first()).toBeVisible();
  }

  /** The row of a work order, found by its building, issue type and location. */
  row({ building, location, issueType }: Listed): Locator {
    return this.rows
      .filter({ hasText: building.name })
      .filter({ hasText: issueType.name })
      .filter({ hasText: location });
  }

  async tap(button: string): Promise<void> {
    await this.#page.getByRole('button', { name: button, exact: true }).click();
  }

  async comment(text: string): Promise<void> {
    // Opening comes first because the text box can't be filled while its section is folded. #write
    // looks in the whole page, so it also serves the page of a hold.
    const section = await this.section('Add Comment');
    await this.#write(text);
    await section.getByRole('button', { name: 'Add Comment' }).click();
  }

  async putOnHold(reason: string): Promise<void> {
    // The two spellings differ on purpose in this call: the first is the button in the section,
    // the second the heading of the page it opens. tap compares case as well, so below it finds
    // only the button with the small "on".
    await this.#openHold('Put On Hold', 'Put on Hold');
    await this.#write(reason);
    await this.tap('Put on Hold');
  }

  async resolveHold(): Promise<void> {
    await this.#openHold('Resolve Hold', 'Resolve Hold');
    // This button has the same name as the one that led here. Without the wait for the heading in
    // #openHold, the tap could hit the old one again.
    await this.tap('Resolve Hold');
  }

  /** On the page of the signature. */
  async sign(firstName: string, lastName: string): Promise<void> {
    const canvas = this.#page.locator('canvas');
    // Draws one stroke, 100 pixels to the right and 60 down. hover places the pointer relative to
    // the canvas, while down and up act wherever the pointer is, so the order can't be changed.
    await canvas.hover({ position: { x: 60, y: 60 } });
    await this.#page.mouse.down();
    await canvas.hover({ position: { x: 160, y: 120 } });
    await this.#page.mouse.up();
    await this.#page.getByLabel('FIRST NAME').fill(firstName);
    await this.#page.getByLabel('LAST NAME').fill(lastName);
    await this.tap('Save');
  }

  async addLabor(hours: string): Promise<void> {
    const section = await this.section('Add Labor');
    await section.getByRole('textbox', { name: 'HOURS' }).fill(hours);
    await section.getByRole('button', { name: 'Add Labor' }).click();
  }

  async addMaterial(material: string, quantity: string): Promise<void> {
    const section = await this.section('Add Material');
    await section.getByRole('combobox', { name: 'MATERIAL' }).selectOption({ label: material });
    await section.getByLabel('QUANTITY').fill(quantity);
    await section.getByRole('button', { name: 'Add Material' }).click();
  }

  async assign(name: string, comment = ''): Promise<void> {
    // The missing first letter lets the text match both "Assign Task" and "Reassign Task", in the
    // heading of the section as well as on its button below.
    const section = await this.section('ssign Task');
    await section.getByLabel('ASSIGN TO').selectOption({ label: name });
    // With no comment given, this empties the box.
    await section.getByRole('textbox', { name: 'COMMENT' }).fill(comment);
    await section.getByRole('button', { name: 'ssign Task' }).click();
  }

  async sendMessage(name: string, text: string): Promise<void> {
    const section = await this.section('Send Message');
    await section.getByText('Select People from Contacts').click();
    // The filter narrows the contacts before one is ticked. The name should fit a single checkbox,
    // since Playwright won't choose among several.
    await section.getByLabel('Filter by name').fill(name);
    await section.getByRole('checkbox', { name }).check();
    await section.getByLabel('COMPOSE MESSAGE').fill(text);
    await section.getByRole('button', { name: 'Send Message' }).click();
  }

  /** To the page of the summary, by way of the status. */
  async openClosing(): Promise<void> {
    await this.section('Update Status');
    await this.tap('Close Task');
    // Callers go on to fill in the summary, so this returns only when its page is there.
    await this.#page.getByRole('heading', { name: 'Close Task' }).waitFor();
  }

  /** Waits for the page, since it has fields and buttons with the same names as this one. */
  async #openHold(button: string, title: string): Promise<void> {
    const section = await this.section('Update Status');
    await section.getByRole('button', { name: button }).click();
    await this.#page.getByRole('heading', { name: title }).waitFor();
  }

  /** Opens the section if it is closed. */
  async section(name: string): Promise<Locator> {
    // Sections may be nested and the text may occur in more than one; first() takes the one that
    // begins earliest in the page.
    const section = this.#page
      .locator('details')
      .filter({ has: this.#page.getByText(name) })
      .first();
    // A click on the summary toggles, so an open section must be left alone or it would close.
    // Thus section can be called again on the same part without harm.
    const isOpen = await section.evaluate((element: HTMLDetailsElement) => element.open);
    if (!isOpen) await section.locator('summary').first().click();
    return section;
  }

  /**
   * The whole name must match and only one such box may be on the page, which is why #openHold
   * waits for the new page before this is used.
   */
  async #write(comment: string): Promise<void> {
    await this.#page.getByRole('textbox', { name: 'COMMENT', exact: true }).fill(comment);
  }

  /** To the list, by the screen's own button. */
  async back(): Promise<void> {
    await this.tap('Back');
    await expect(this.rows.first()).toBeVisible();
  }
}

/**
 * The three things a row is recognized by; work orders that share all of them can't be told apart
 * by row.
 */
interface Listed {
  readonly building: { readonly name: string };
  readonly issueType: { readonly name: string };
  readonly location: string;
}
