/** What is entered for a new impairment, the form that follows from it, and the record that is created. */
import type { Summary } from '../../buildings/buildings.ts';
import { sayNoTypes } from '../../buildings/no-types.ts';
import { addition } from '../../core/queue/touched-parts.ts';
import type { Session } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Fault } from '../../kit/controls/fault.ts';
import { sayMissing } from '../../kit/views/missing-data.ts';
import type { Begun } from '../../kit/new-draft.ts';
import type { New } from '../../records/new-record.ts';
import type { PickedTask } from '../../records/module-links.ts';
import { linkTask } from '../editor/changes.ts';
import { decodeImpairment, momentText, type Impairment } from '../impairment.ts';
import { faultInNotified, NOBODY } from '../key-contacts.ts';
import { faultInPlanned, inHours, type Times } from '../times.ts';
import { contactsFor, typesToCreate, type ImpairmentTypes } from '../types.ts';

export const NO_TIMES: Required<Times> = {
  start: undefined,
  minutes: undefined,
  restored: undefined,
};

export const UNTOUCHED = {
  ...NO_TIMES,
  ...NOBODY,
  /** The building and the type that the user worked with last, when the form was opened. */
  last: { building: '', type: '' },
  /** Null while the user has chosen none: then it is that of `last`. */
  building: null as string | null,
  type: null as string | null,
  description: '',
  system: '',
  task: null as PickedTask | null,
};
export type Entered = typeof UNTOUCHED & Begun;

/** The earliest start: when the user opened the form, or now, if the phone's time was set back since. */
export const earliestStart = ({ at }: Begun) => Math.min(at, Date.now());

export interface KnownHere {
  readonly buildings: readonly Summary<'namesForImpairments'>[];
  /** Undefined if they are not on the device. */
  readonly types: ImpairmentTypes | undefined;
}

export type Form = ReturnType<typeof formOf>;

/** The form: what was entered, with defaults, and what can be chosen. */
export function formOf(entered: Entered, { buildings, types }: KnownHere) {
  const { last } = entered;
  const offered = buildings.filter(({ hasImpairmentModule }) => hasImpairmentModule);
  const buildingId = entered.building ?? last.building;
  const building = offered.find((one) => one.buildingId === buildingId);
  const offeredTypes = types ? typesToCreate(types, building?.buildingId ?? '') : [];
  const type = offeredTypes.find(({ id }) => id === (entered.type ?? last.type));
  const contacts =
    types && building && type
      ? contactsFor(types, { buildingId: building.buildingId, typeId: type.id }, 'isCreated')
      : // Without a type, nobody has to be notified.
        types && [];
  return {
    ...entered,
    buildings: offered,
    building,
    types: offeredTypes,
    noTypes: building ? whyNoTypes(types, offeredTypes) : '',
    type,
    contacts,
  };
}

/** Why there are no types to choose from; '' if there are. */
function whyNoTypes(types: ImpairmentTypes | undefined, offered: readonly unknown[]): string {
  if (!types) return sayMissing('types of impairments');
  return offered.length === 0 ? sayNoTypes('impairments') : '';
}

/** The first thing to correct, in the order of the form. */
export function faultIn(form: Form, { configsImpairment }: Session): Fault | undefined {
  const time = faultInPlanned(form, earliestStart(form), configsImpairment.duration);
  if (!form.building) return { field: 'ddNewImpBuilding', text: STRINGS.SELECT_BUILDING };
  if (form.noTypes) return { field: 'ddNewImpBuilding', text: form.noTypes };
  if (!form.type) return { field: 'ddNewImpType', text: STRINGS.SELECT_IMP_TYPE };
  if (time) return { field: TIME_FIELDS[time[0]], text: time[1] };
  if (!form.description.trim())
    return { field: 'txtNewImpDescription', text: STRINGS.ENTER_IMP_DESC };
  if (!form.system.trim()) return { field: 'txtNewImpSystem', text: STRINGS.ENTER_IMP_SYS };
  return faultInNotified({ ...form, ...CREATING });
}

/** How a creation is named in the notifications of contacts. */
export const CREATING = { event: 'create', told: '' } as const;

export const TIME_FIELDS = {
  start: 'txtNewImpStart',
  minutes: 'txtNewImpDuration',
  restored: 'txtNewImpRestored',
} as const;

/** The form must have no fault. */
export function impairmentOf(
  form: Form,
  placeholder: string,
  { lprty, username }: Session,
): New<Impairment> {
  const { building, type, start = 0, minutes = 0, restored = 0, task } = form;
  const [description, system] = [form.description.trim(), form.system.trim()];
  return {
    record: decodeImpairment({
      id: placeholder,
      serviceRequestId: placeholder,
      externalMapping: placeholder,
      site: building!.buildingId,
      siteName: building!.buildingName,
      siteAdrress: building!.buildingAddress.street,
      startDate: momentText(start),
      ...inHours(minutes, 'durationHours', 'durationMinutes'),
      estimatedDateRestored: momentText(restored),
      description,
      impairedSystem: system,
      status: start > Date.now() ? 'Scheduled' : 'Open',
      assignToId: lprty,
      assignToName: username,
      impairmentTypeId: type!.id,
      impairmentTypeName: type!.name,
    }),
    writes: [
      {
        parameters: {
          fsbmt: 'saveImpair',
          impTypeId: type!.id,
          impSystem: system,
          impStartTime: start,
          impDesc: description,
          ...inHours(minutes, 'impDurationHours', 'impDurationMins'),
        },
        touches: addition('record'),
        pending: `Impairment "${type!.name}" created .`,
      },
      ...(task ? [linkTask(task)] : []),
    ],
  };
}
