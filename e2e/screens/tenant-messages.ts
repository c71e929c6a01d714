/*
 * Writes to tenants by broadcast, announcement or photo, all entered from the same menu. A test
 * opens an entry, fills in the receivers and the words, may add a photo, and then sends. The
 * locators show what the form has taken over after the message editor is closed.
 */
import type { Page } from '@playwright/test';

/**
 * These are the names on the buttons, since open looks the button up by this very text.
 */
type Entry = 'Send Broadcast Message' | 'Post Announcement' | 'Post Photo to Kelmira';

/** Where tenants are written to. */
export class TenantMessageScreens {
  readonly #page: Page;
  readonly subject;
  readonly words;
  readonly phone;
  readonly track;
  readonly photo;

  constructor(page: Page) {
    this.#page = page;
    this.subject = page.locator('#subjectView');
    this.words = page.locator('#msgView');
    this.phone = page.getByLabel('Phone');
    this.track = page.getByLabel('Track message views/responses');
    // The list of photos has one of two ids, and this matches either, so tests needn't know which
    // entry they came from.
    this.photo = page.locator('#tblPhotosBroadCast, #tblPhotosGallery');
  }

  /** From the main menu. */
  async open(entry: Entry): Promise<void> {
    await this.#page.getByRole('button', { name: 'Tenant Communications' }).click();
    await this.#page.getByRole('button', { name: entry }).click();
  }

  async choose(label: string, row: string): Promise<void> {
    await this.#page.getByLabel(label).selectOption({ label: row });
  }

  /**
   * Subject and message are typed on a page of their own; Done leads back to the form, where send
   * finds its button.
   */
  async write(subject: string, message: string): Promise<void> {
    await this.#page.getByRole('button', { name: 'Create a Message' }).click();
    await this.#page.getByLabel('SUBJECT').fill(subject);
    await this.#page.getByLabel('MESSAGE').fill(message);
    await this.#page.getByRole('button', { name: 'Done' }).click();
  }

  /** All that a message needs. */
  async fill(subject: string): Promise<void> {
    // Building, group and message are fixed, so the subject alone tells one test's message from
    // another's.
    await this.choose('BUILDING', 'Harborview Tower');
    await this.choose('GROUP', 'All Tenants');
    await this.write(subject, 'Please use the stairs.');
  }

  /**
   * Stops before the picture is taken, for tests that look at the camera itself; takePhoto goes on
   * from here.
   */
  async openCamera(): Promise<void> {
    await this.#page.getByRole('button', { name: 'Add a Photo' }).click();
    await this.#page.getByRole('button', { name: 'Take Camera Photo' }).click();
  }

  async takePhoto(): Promise<void> {
    await this.openCamera();
    await this.#page.getByRole('button', { name: 'Take Photo' }).click();
  }

  async send(): Promise<void> {
    await this.#page.getByRole('button', { name: 'Send Message' }).click();
  }
}
