/** A phone with its storage: its browser can be killed at any moment and started again. */
import { readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium, type BrowserContext, type Page } from '@playwright/test';
import { CAMERA, findChromium } from '../scripts/chromium.mjs';
import { drawAtOnce } from './quick.ts';

export class Phone {
  readonly #folder: string;
  readonly #timezoneId: string | undefined;
  #browser: BrowserContext | undefined;

  /** The folder keeps what is stored. Without `timezoneId` the phone is in the server's time zone. */
  constructor(folder: string, timezoneId?: string) {
    this.#folder = folder;
    this.#timezoneId = timezoneId;
  }

  /** Starts the browser and opens the address. */
  async open(address: string): Promise<Page> {
    this.#browser = await chromium.launchPersistentContext(this.#folder, {
      executablePath: findChromium(),
      args: CAMERA,
      ...(this.#timezoneId && { timezoneId: this.#timezoneId }),
    });
    await drawAtOnce(this.#browser);
    const page = this.#browser.pages()[0]!;
    await page.goto(address);
    return page;
  }

  /** Ends the browser's processes in the middle of whatever they do. */
  async kill(): Promise<void> {
    const browser = this.#browser!;
    const session = await browser.browser()!.newBrowserCDPSession();
    const { processInfo } = await session.send('SystemInfo.getProcessInfo');
    const closed = browser.waitForEvent('close');
    for (const { id } of processInfo) process.kill(id, 'SIGKILL');
    await closed;
  }

  /**
   * Simulates a bad disk: deletes the files of all large values that contain this text. To be called after
   * `kill`.
   */
  lose(text: string): void {
    for (const path of this.#filesWith(text)) rmSync(path);
  }

  /** The same for a power cut, which may leave files of nothing but zeros: they read as null. */
  blank(text: string): void {
    for (const path of this.#filesWith(text))
      writeFileSync(path, Buffer.alloc(statSync(path).size));
  }

  #filesWith(text: string): readonly string[] {
    const files = readdirSync(this.#folder, { recursive: true, withFileTypes: true })
      .filter((one) => one.isFile() && one.parentPath.includes('.indexeddb.blob'))
      .map(({ parentPath, name }) => join(parentPath, name))
      .filter((path) => readFileSync(path).includes(text));
    if (files.length === 0) throw new Error(`No large value contains ${text}`);
    return files;
  }

  async close(): Promise<void> {
    await this.#browser?.close();
  }
}
