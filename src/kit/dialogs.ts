/** Alerts and questions to the user, in dialogs that open one after the other. */
import { device } from '../device/bridge.ts';
import { STRINGS } from '../core/strings/strings.ts';

/** Resolves once the user has closed the alert. */
export async function nalert(text: string, title: string = STRINGS.APP_NAME): Promise<void> {
  await device.dialogs.alert(text, title, STRINGS.OK_BUTTON);
}

/** The number of the pressed button, from 1; 0 when the user closed the question. */
export function confirm(
  text: string,
  buttons: readonly string[],
  title: string = STRINGS.APP_NAME,
): Promise<number> {
  return device.dialogs.confirm(text, title, buttons);
}

/** The same, where the last button deletes something for good. */
export function confirmLoss(text: string, buttons: readonly string[]): Promise<number> {
  return device.dialogs.confirm(text, STRINGS.APP_NAME, buttons, true);
}

/** True if the user presses the second button, which goes on. */
export async function agrees(
  question: string,
  buttons: readonly [cancel: string, goOn: string] = STRINGS.CANCEL_OK_BUTTONS,
): Promise<boolean> {
  return (await confirm(question, buttons)) === 2;
}

/** The same, where going on deletes something for good. */
export async function agreesToLose(
  question: string,
  buttons: readonly [cancel: string, lose: string] = STRINGS.CANCEL_OK_BUTTONS,
): Promise<boolean> {
  return (await confirmLoss(question, buttons)) === 2;
}
