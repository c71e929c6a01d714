/** Notifications, from the moment a user wants them to the record that they lead to. */
import type { BrowserContext, Page } from '@playwright/test';
import { builtClient, configured } from '../standin/web.ts';
import { expect, test } from './journey.ts';
import { answer } from './screens/dialog.ts';
import { Inbox } from './screens/inbox.ts';
import { LoginScreen } from './screens/login.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';

const TECH = 'tech@example.com';

async function logIn(page: Page): Promise<void> {
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone(TECH);
}

/** Plays the push service: brings a message to the phone, which has another page of the same host in front. */
async function subscribe(context: BrowserContext, address: string) {
  await context.grantPermissions(['notifications'], { origin: address });
  const other = await context.newPage();
  await other.goto('/manual.html');
  const phone = await context.newCDPSession(other);
  const registered = new Promise<string>((resolve) => {
    phone.on('ServiceWorker.workerRegistrationUpdated', ({ registrations }) => {
      if (registrations[0]) resolve(registrations[0].registrationId);
    });
  });
  await phone.send('ServiceWorker.enable');
  const registrationId = await registered;
  return (payload: object) =>
    phone.send('ServiceWorker.deliverPushMessage', {
      origin: `${address}/`,
      registrationId,
      data: JSON.stringify(payload),
    });
}

test('a notification leads to its record, wherever the user is', async ({
  page,
  context,
  site,
}) => {
  const { organization, address } = site;
  await logIn(page);
  const deliver = await subscribe(context, address);
  const [first, second] = organization
    .workOrdersOf(TECH)
    .filter(({ arrivedAt, status }) => arrivedAt && status === 'Open');
  const order = new WorkOrderScreens(page);
  const field = page.getByRole('textbox', { name: 'COMMENT', exact: true });
  const inbox = new Inbox(page);

  // In front of the user's eyes, in the middle of a comment.
  await inbox.openTasks();
  await inbox.task(first!).click();
  await page.getByText('Add Comment').first().click();
  await field.fill('Half of a');
  await deliver({ boType: 'wo', boId: second!.id, message: 'Please come soon' });
  await answer(page, 'Please come soon', 'Cancel');
  await expect(field).toHaveValue('Half of a');
  await deliver({ boType: 'wo', boId: second!.id, body: 'Now, please' });
  await answer(page, 'Now, please');
  await expect(order.details).toContainText(`#${second!.id}`);
  await deliver({ boType: 'wo', boId: first!.id, message: 'Only to know', isClickable: 'false' });
  await answer(page, 'Only to know');
  await expect(order.details).toContainText(`#${second!.id}`);

  // Tapped while the client lay in the background.
  await page.evaluate(
    (data) => {
      navigator.serviceWorker.dispatchEvent(new MessageEvent('message', { data }));
    },
    { boType: 'wo', boId: first!.id, wasTapped: true },
  );
  await expect(order.details).toContainText(`#${first!.id}`);
  await expect(field).toHaveValue('Half of a');

  // With the client closed a tap opens this address.
  await page.close();
  const opened = await context.newPage();
  await opened.goto(`/?boType=wo&boId=${second!.id}`);
  await expect(new WorkOrderScreens(opened).details).toContainText(`#${second!.id}`);
  await opened.goBack();
  await expect(opened.getByRole('heading', { name: 'Work Orders' })).toBeVisible();

  // About a record that is gone, then after a log-out.
  await opened.goto('/?boType=wo&boId=1');
  await answer(opened, 'The work order you requested could not be found.');
  await deliver({ boType: 'wo', boId: second!.id, message: 'Are you there?' });
  await expect(opened.getByRole('alertdialog')).toContainText('Are you there?');
  const other = await context.newPage();
  await other.goto('/');
  await other.getByRole('button', { name: 'Log Out' }).click();
  await expect(opened.getByRole('alertdialog')).toBeHidden();
  await other.close();
  await expect(new LoginScreen(opened).button).toBeVisible();
  await opened.goto(`/?boType=wo&boId=${second!.id}`);
  await answer(opened, 'You must log in');
  await expect(new LoginScreen(opened).button).toBeVisible();
});

test('notifications are offered with the messages, and the server learns where they reach the phone', async ({
  page,
  site,
}) => {
  site.client = configured(builtClient('dist'), { pushKey: 'BCVx' });
  // The browser's own question, and a push service that needs no network.
  await page.addInitScript(() => {
    let held: object | null = null;
    let permission = 'default';
    Object.defineProperty(Notification, 'permission', { get: () => permission });
    Notification.requestPermission = async () => {
      permission = 'granted';
      return 'granted';
    };
    Object.assign(PushManager.prototype, {
      getSubscription: async () => held,
      subscribe: async () => (held = { endpoint: 'https://push.example/1' }),
    });
  });
  await logIn(page);
  await new Inbox(page).openMessages();
  const offer = page.getByRole('button', { name: 'Turn On Notifications' });
  await offer.click();
  await expect(offer).toBeHidden();
  const { journal } = site.organization;
  await expect
    .poll(() => journal.findLast(({ name }) => name === 'login')?.parameters.get('j_deviceId'))
    .toContain('https://push.example/1');
  await expect(page.getByRole('heading', { name: 'My Messages' })).toBeVisible();
});
