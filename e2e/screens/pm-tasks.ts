/*
 * Covers PM tasks from the lists in the menu to the completed task. A task is found by its name,
 * building and equipment, and opening it waits for its number in the details. Steps, readings,
 * labor and comments each have a save button of their own, so ticking or reading alone saves
 * nothing here.
 */
import { expect, type Locator, type Page } from '@playwright/test';

/** The lists of PM tasks, and one task as its assignee works on it. */
export class PMTaskScreens {
  readonly #page: Page;
  readonly rows: Locator;
  readonly details: Locator;
  readonly history: Locator;

  constructor(page: Page) {
    this.#page = page;
    this.rows = page.locator('#pmList > li');
    this.details = page.locator('#liPMDetails');
    this.history = page.locator('#historyListPM');
  }

  /** From the main menu. */
  async openList(name: string): Promise<void> {
    await this.#page.locator('#liPMs').click();
    await this.#page.getByRole('button', { name }).click();
    await expect(this.rows.first()).toBeVisible();
  }

  row({ name, building, equipment }: Listed): Locator {
    return this.rows
      .filter({ hasText: name })
      .filter({ hasText: building.name })
      .filter({ hasText: equipment.name });
  }

  /**
   * Rows are matched by text and the first one is opened. If tasks share name, building and
   * equipment, the check of the number fails unless the first is the one that was meant.
   */
  async open(task: Listed): Promise<void> {
    await this.row(task).first().click();
    await expect(this.details).toContainText(`#${task.id}`);
  }

  async tap(button: string): Promise<void> {
    await this.#page.getByRole('button', { name: button, exact: true }).click();
  }

  /** The answers to the steps, in their order; '' for one that is left alone. */
  async tick(...answers: ('Done' | 'N/A' | '')[]): Promise<void> {
    // The place is counted before blanks are skipped, so each answer stays with its step:
    // tick('Done', '', 'N/A') sets the first and third fieldsets and leaves the second as it was.
    for (const [place, answer] of answers.entries()) {
      if (!answer) continue;
      await this.#page
        .locator('#tblStepsPM fieldset')
        .nth(place)
        .getByRole('radio', { name: answer })
        .check();
    }
  }

  async saveSteps(): Promise<void> {
    await this.#page.locator('#btnSaveStepsPM').click();
  }

  async read(meter: string, value: string): Promise<void> {
    await this.#page.getByLabel(meter).fill(value);
  }

  async saveReadings(): Promise<void> {
    await this.#page.locator('#btnSaveReadingsPM').click();
  }

  /**
   * The click on the summary toggles the section, so this expects it to be folded, as addLabor and
   * assign do with theirs.
   */
  async comment(text: string): Promise<void> {
    await this.#page.locator('#liAddCommentPMEdit > summary').click();
    await this.#page.locator('#txtCommentAddCommentPMEdit').fill(text);
    await this.#page.locator('#btnAddCommentAddCommentPMEdit').click();
  }

  async addLabor(hours: string): Promise<void> {
    await this.#page.locator('#liLaborPM > summary').click();
    await this.#page.locator('#txtLaborHoursPM').fill(hours);
    await this.#page.locator('#btnAddLaborPM').click();
  }

  async assign(person: string): Promise<void> {
    await this.#page.locator('#liPMAssign > summary').click();
    await this.#page.locator('#ddAssignToPM').selectOption(person);
    await this.#page.locator('#btnAssignPM').click();
  }

  /** With the work summary, from the task back to the list. */
  async complete(summary: string): Promise<void> {
    // This only leads to the page of the summary; the task is completed by the second button,
    // after the text is filled in.
    await this.tap('Save & Complete');
    await this.#page.locator('#txtSaveCompletePMSummaryPageField').fill(summary);
    await this.tap('Complete Task');
  }
}

/**
 * What is needed to find a task's row and then to check, by its id, that the right one was opened.
 */
interface Listed {
  readonly id: number;
  readonly name: string;
  readonly building: { readonly name: string };
  readonly equipment: { readonly name: string };
}
