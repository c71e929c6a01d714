/*
 * Reaches the tabs for tasks and messages, with locators for their rows and their counters; a test
 * opens a tab first and then looks at its rows.
 */
import type { Locator, Page } from '@playwright/test';

/** The tabs with the user's tasks and messages. */
export class Inbox {
  readonly #page: Page;
  readonly tasks: Locator;
  readonly messages: Locator;
  readonly taskCount: Locator;
  readonly messageCount: Locator;

  constructor(page: Page) {
    this.#page = page;
    this.tasks = page.locator('#myTasksList .row');
    this.messages = page.locator('#myMessagesList .row');
    this.taskCount = page.locator('#myTasksCount');
    this.messageCount = page.locator('#myMessagesCount');
  }

  async openTasks(): Promise<void> {
    await this.#page.getByRole('button', { name: 'Tasks' }).click();
  }

  async openMessages(): Promise<void> {
    await this.#page.getByRole('button', { name: 'Messages' }).click();
  }

  /**
   * Finds the row by text: the id may stand anywhere in it, so 12 also matches a row that shows
   * 123.
   */
  task({ id }: { readonly id: number }): Locator {
    return this.tasks.filter({ hasText: String(id) });
  }
}
