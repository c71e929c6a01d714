/** What the client tells the user and asks them, in the device's own dialogs, one after the other. */
import { exec } from '../../device/bridge.ts';
import { STRINGS } from './strings.ts';

/** Done once the user has dismissed it. */
export async function nalert(text: string, title: string = STRINGS.APP_NAME): Promise<void> {
  await exec('Dialogs', 'alert', [text, title, STRINGS.OK_BUTTON]);
}

/** The number of the pressed button, from 1; 0 when the user closed the question. */
export function confirm(
  text: string,
  buttons: readonly string[],
  title: string = STRINGS.APP_NAME,
): Promise<number> {
  return exec('Dialogs', 'confirm', [text, title, buttons]);
}

/** The same where the last button loses something for good. */
export function confirmLoss(text: string, buttons: readonly string[]): Promise<number> {
  return exec('Dialogs', 'confirm', [text, STRINGS.APP_NAME, buttons, true]);
}

/** Whether the user goes on with what only the second button does. */
export async function agrees(
  question: string,
  buttons: readonly [cancel: string, goOn: string] = STRINGS.CANCEL_OK_BUTTONS,
): Promise<boolean> {
  return (await confirm(question, buttons)) === 2;
}

/** The same where something is lost for good by it. */
export async function agreesToLose(
  question: string,
  buttons: readonly [cancel: string, lose: string] = STRINGS.CANCEL_OK_BUTTONS,
): Promise<boolean> {
  return (await confirmLoss(question, buttons)) === 2;
}
