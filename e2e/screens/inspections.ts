/*
 * Works through inspections, from the list to an open one or a new one. Opening waits until the
 * list has a row or the title shows the right name, so later steps don't act on the page before.
 * The questions of an inspection are reached by section, or first by floor and suite where the
 * inspection is dynamic.
 */
import { expect, type Locator, type Page } from '@playwright/test';

/**
 * The part of an inspection that tells its row from others; a fuller object from the test data
 * fits as well.
 */
interface Listed {
  readonly name: string;
  readonly building: { readonly name: string };
}

/** The list of inspections, one of them, and a new one. */
export class InspectionScreens {
  readonly #page: Page;
  readonly rows: Locator;
  readonly title: Locator;
  readonly history: Locator;
  /** The title above the questions of a dynamic inspection. */
  readonly sectionTitle: Locator;

  constructor(page: Page) {
    this.#page = page;
    this.rows = page.locator('#inspList > li');
    this.title = page.locator('#inspTypeTitle');
    this.history = page.locator('#historyListInsp');
    this.sectionTitle = page.locator('#sectionTypeTitle');
  }

  /** From the main menu. */
  async openList(): Promise<void> {
    await this.#page.locator('#liInspections').click();
    await expect(this.rows.first()).toBeVisible();
  }

  async show(list: 'My Inspections' | 'All Inspections'): Promise<void> {
    await this.#page.getByLabel('Show').selectOption(list);
  }

  /**
   * Both texts must be in the same row, since each filter narrows the one before. Several rows may
   * still match, which is why open takes the first.
   */
  row({ name, building }: Listed): Locator {
    return this.rows.filter({ hasText: name }).filter({ hasText: building.name });
  }

  async open(inspection: Listed): Promise<void> {
    await this.row(inspection).first().click();
    // The click returns before the record is sure to be shown; this wait keeps the next step from
    // running too early.
    await expect(this.title).toContainText(inspection.name);
  }

  async tap(button: string): Promise<void> {
    await this.#page.getByRole('button', { name: button, exact: true }).click();
  }

  async addLabor(hours: string): Promise<void> {
    await this.#page.locator('#liLaborInsp > summary').click();
    await this.#page.locator('#txtLaborHoursInsp').fill(hours);
    await this.#page.locator('#btnAddLaborInsp').click();
  }

  async addMaterial(name: string): Promise<void> {
    await this.#page.locator('#liAddMaterialInsp > summary').click();
    await this.#page.locator('#addMaterialInspMaterial').selectOption(name);
    await this.#page.locator('#btnAddMaterialInsp').click();
  }

  /** The heading of a section of questions, with its progress. */
  section(name: string): Locator {
    return this.#page.locator('#inspQuestionsList summary').filter({ hasText: name });
  }

  async openQuestions(section: string): Promise<void> {
    await this.section(section).click();
  }

  /** From the list of a dynamic inspection's sections. */
  async openSection(floor: string, suite: string): Promise<void> {
    // Picks the group by the heading inside it, compared whole, so that a floor named 1 doesn't
    // also find 11.
    const group = this.#page.locator('#inspSectionStatus details').filter({
      has: this.#page.getByRole('heading', { name: floor, exact: true }),
    });
    // The suite's button lies in the folded group and can't be clicked until the group is open.
    await group.locator('summary').click();
    await group.getByRole('button', { name: suite }).click();
  }

  /** From the list. */
  async create(template: string, name: string): Promise<void> {
    await this.tap('Create Inspection');
    await this.#page.getByLabel('TEMPLATE').selectOption(template);
    await this.#page.getByLabel('INSPECTION NAME').fill(name);
    // The button on the form has the same name as the one on the list. Filling the fields in
    // between makes sure that the form is there before this second tap.
    await this.tap('Create Inspection');
  }
}
