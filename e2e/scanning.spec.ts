/** The camera is pointed at the code on a machine: its record is there. */
import { CAMERA, findChromium } from '../scripts/chromium.mjs';
import { filmOf } from './film.ts';
import { expect, test } from './journey.ts';
import { LoginScreen } from './screens/login.ts';

const film = `--use-file-for-fake-video-capture=${filmOf('EQ-1201-2')}`;
test.use({ launchOptions: { executablePath: findChromium(), args: [...CAMERA, film] } });

test('a code in sight of the camera opens the record of its machine', async ({ page }) => {
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone('tech@example.com');
  await page.getByRole('button', { name: 'Scan Code' }).click();
  await expect(page.locator('#txtNameEq2')).toHaveText('Boiler B-1');
});
