/*
 * Takes a test through incidents: from the main menu to the list, into the form of a new one, and
 * through the folded sections of an open one. begin chooses building and type, fill and takePhoto
 * add to the form, and the final button is left to the caller, through tap.
 */
import { expect, type Locator, type Page } from '@playwright/test';

/** The list of incidents, a new one, and one with all who were involved. */
export class IncidentScreens {
  readonly #page: Page;
  readonly rows: Locator;
  readonly top: Locator;
  readonly history: Locator;

  constructor(page: Page) {
    this.#page = page;
    this.rows = page.locator('#incList > li');
    this.top = page.locator('#incTop');
    this.history = page.locator('#historyListInc');
  }

  /** From the main menu. */
  async openList(): Promise<void> {
    await this.#page.locator('#liIncidents').click();
    await expect(this.rows.first()).toBeVisible();
  }

  async tap(button: string): Promise<void> {
    await this.#page.getByRole('button', { name: button, exact: true }).click();
  }

  /** From the list. */
  async begin(building: string, type: string): Promise<void> {
    await this.tap('New Incident');
    await this.#page.locator('#ddBuildingInc2').selectOption(building);
    await this.#page.locator('#ddTypeInc2').selectOption(type);
  }

  /**
   * The keys are the names of the text boxes, matched whole and in upper and lower case, and they
   * are filled in the order of the object. Text already in a box is replaced.
   */
  async fill(fields: Readonly<Record<string, string>>): Promise<void> {
    for (const [label, text] of Object.entries(fields)) {
      await this.#page.getByRole('textbox', { name: label, exact: true }).fill(text);
    }
  }

  async takePhoto(comment: string): Promise<void> {
    await this.#page.locator('#btnAddPhotoIncCrt').click();
    await this.tap('Take Camera Photo');
    await this.tap('Take Photo');
    await this.#page.locator('#txtPhotoComment').fill(comment);
    await this.tap('Save');
  }

  /** The entries of one kind on the open incident, such as "Persons". */
  involved(heading: string): Locator {
    return this.#page.locator(`#liInc${heading} li`);
  }

  /**
   * A click on the summary toggles the section, so a second call folds it again.
   */
  async unfold(heading: string): Promise<void> {
    await this.#page.locator(`#liInc${heading} > summary`).click();
  }
}
