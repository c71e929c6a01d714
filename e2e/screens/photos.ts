import { expect, type Locator, type Page } from '@playwright/test';

type Suffix = 'WO' | 'PM' | 'Insp' | 'Inc';

/** The files of an open record, and the ways to add photos to it. */
export class PhotoScreens {
  readonly #page: Page;
  /** What the ids end in. */
  readonly #suffix: Suffix;
  readonly files: Locator;
  /** Photos that wait on this phone. */
  readonly waiting: Locator;
  readonly comment: Locator;

  constructor(page: Page, suffix: Suffix = 'WO') {
    this.#page = page;
    this.#suffix = suffix;
    this.files = page.locator(`#tblPhotos${suffix} > li`);
    this.waiting = this.files.filter({ hasText: 'Waiting to be sent' });
    // The record below has a comment, too.
    this.comment = page.locator('#txtPhotoComment');
  }

  async openFiles(): Promise<void> {
    await this.#page.locator(`#liPhotos${this.#suffix} > summary`).click();
  }

  /** From the open record to the photo before it is saved. */
  async take(comment: string): Promise<void> {
    await this.#openCamera();
    await this.#page.getByRole('button', { name: 'Take Camera Photo' }).click();
    await this.takeNext(comment);
  }

  /** With the camera open already. */
  async takeNext(comment: string): Promise<void> {
    await this.#page.getByRole('button', { name: 'Take Photo' }).click();
    await expect(this.#page.getByAltText('The photo')).toBeVisible();
    await this.comment.fill(comment);
  }

  async pick(path: string): Promise<void> {
    await this.#openCamera();
    const opened = this.#page.waitForEvent('filechooser');
    await this.#page.getByRole('button', { name: 'Add From Gallery' }).click();
    await (await opened).setFiles(path);
  }

  async #openCamera(): Promise<void> {
    await this.#page.locator(`#${this.#suffix.toLowerCase()}PhotoBtn`).click();
  }

  async save(): Promise<void> {
    await this.#page.getByRole('button', { name: 'Save', exact: true }).click();
  }

  async saveAndTakeMore(): Promise<void> {
    await this.#page.getByRole('button', { name: 'Add More' }).click();
  }
}
