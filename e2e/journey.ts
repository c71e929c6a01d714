/** What every journey starts from: a server of its own, and a page that must not report an error. */
import { expect, test as base, type Page } from '@playwright/test';
import { createOrganization, type OrganizationOptions } from '../standin/organization.ts';
import { builtClient, openSite, type Client, type Site } from '../standin/web.ts';
import { drawAtOnce } from './quick.ts';

export { expect };

interface Journey {
  /** What the organization is made of. */
  organizationOptions: OrganizationOptions;
  /** The errors that a journey provokes; every other one fails it. */
  expectedErrors: RegExp;
  site: TestSite;
}

/** The client and an organization of its own, at an address that can go dark and come back. */
export class TestSite {
  readonly organization;
  client: Client = builtClient('dist');
  #site: Site | undefined;
  #newSite: Site | undefined;

  constructor(options: OrganizationOptions) {
    this.organization = createOrganization(options);
  }

  get address(): string {
    return this.#site!.address;
  }

  async start(): Promise<void> {
    this.#site = await openSite(
      this.organization,
      (request, response) => this.client(request, response),
      this.#site?.port,
    );
  }

  /**
   * Starts again after a stop, and tells these phones that their network is back. By itself, a client tries
   * only every half minute.
   */
  async returnTo(...phones: readonly Page[]): Promise<void> {
    await this.start();
    for (const page of phones) await page.evaluate(() => dispatchEvent(new Event('online')));
  }

  /** The organization goes to another address; its users still log in at the old one. */
  async move(): Promise<void> {
    this.#newSite = await openSite(this.organization, this.client);
    this.organization.moveTo(new URL(this.#newSite.address).host);
  }

  stop(): void {
    this.#site!.close();
    this.#newSite?.close();
  }
}

export const test = base.extend<Journey>({
  organizationOptions: [{}, { option: true }],
  expectedErrors: [/^$/, { option: true }],

  site: async ({ organizationOptions }, use) => {
    const site = new TestSite(organizationOptions);
    await site.start();
    await use(site);
    site.stop();
  },

  baseURL: async ({ site }, use) => use(site.address),

  context: async ({ context, expectedErrors }, use) => {
    const errors: string[] = [];
    const note = (text: string) => {
      // Browsers report every request that got no answer, which is normal in these tests.
      if (!text.startsWith('Failed to load resource') && !expectedErrors.test(text)) {
        errors.push(text);
      }
    };
    context.on('weberror', (error) => note(String(error.error())));
    context.on('console', (message) => {
      if (message.type() === 'error') note(message.text());
    });
    await drawAtOnce(context);
    await use(context);
    expect(errors, 'errors that the pages reported').toEqual([]);
  },
});

/** Opens the client, and waits for its first page and until it can start without a network. */
export async function openClient(page: Page, address = '/'): Promise<void> {
  await page.goto(address);
  await expect(page.locator('#pageLoadingIndicatorOnStart')).toBeHidden();
  await page.evaluate(() => navigator.serviceWorker.ready);
}
