import type { Page } from '@playwright/test';
import { answer } from './dialog.ts';

/** The first page, and the way from it into the client. */
export class LoginScreen {
  readonly #page: Page;
  readonly user;
  readonly password;
  readonly button;

  constructor(page: Page) {
    this.#page = page;
    this.user = page.getByLabel('Username');
    this.password = page.getByLabel('Password');
    this.button = page.getByRole('button', { name: 'LOGIN' });
  }

  async logIn(user: string, password = 'demo'): Promise<void> {
    await this.user.fill(user);
    await this.password.fill(password);
    await this.button.click();
  }

  /** The same on a phone that is new to the user: waits for the first load and goes on to the menu. */
  async logInFirst(user: string): Promise<void> {
    await this.logIn(user);
    await this.#page.getByRole('button', { name: 'Continue' }).click();
  }

  /** The same where nobody has used the client before: it says there what is new. */
  async logInOnNewPhone(user: string): Promise<void> {
    await this.logInFirst(user);
    await answer(this.#page, 'This version');
  }

  /** Five taps on the version line. */
  async chooseEndpoint(address: string): Promise<void> {
    await this.#page.locator('#divVersion').click({ clickCount: 5 });
    await this.#page.getByRole('combobox', { name: 'Select endpoint' }).selectOption(address);
    await this.#page.getByRole('button', { name: 'Ok' }).click();
  }
}
