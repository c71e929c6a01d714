/**
 * The usual fields of equipment, for organizations that have defined none of their own: their labels and
 * their parameters.
 */
import type { Equipment } from '../equipment.ts';

interface UsualField {
  readonly id: string;
  readonly label: string;
  readonly sent: string;
  readonly isDate?: true;
}

type Texts<T> = { [K in keyof T]: T[K] extends string ? K : never }[keyof T] & string;
type Usual<Group extends 'details' | 'measurements'> = Readonly<
  Partial<Record<Texts<Equipment[Group]>, UsualField>>
>;

export const DETAILS = {
  make: { id: 'editFieldMake', label: 'MAKE', sent: 'make' },
  model: { id: 'editFieldModel', label: 'MODEL', sent: 'model' },
  serialNumber: { id: 'editFieldS/N', label: 'S/N', sent: 'serial' },
  assetTag: { id: 'editFieldAssetTag', label: 'ASSET TAG', sent: 'qorseassettag' },
  supplier: { id: 'editFieldSupplier', label: 'SUPPLIER', sent: 'eqdealer' },
  website: { id: 'editFieldWebsite', label: 'WEBSITE', sent: 'eqwebsite' },
  purchasedOn: {
    id: 'editFieldPurchasedOn',
    label: 'PURCHASED ON',
    sent: 'purchased',
    isDate: true,
  },
  warranty: { id: 'editFieldWarranty', label: 'WARRANTY', sent: 'eqwrnnty', isDate: true },
} as const satisfies Usual<'details'>;

export const MEASUREMENTS = {
  hp: { id: 'editFieldHP', label: 'HP', sent: 'eqhp' },
  voltage: { id: 'editFieldVoltage', label: 'VOLTAGE', sent: 'eqvolts' },
  amperage: { id: 'editFieldAmperage', label: 'AMPERAGE', sent: 'eqamps' },
  rpm: { id: 'editFieldRPM', label: 'RPM', sent: 'eqrpm' },
} as const satisfies Usual<'measurements'>;

export const USUAL: Readonly<Record<UsualName, UsualField>> = { ...DETAILS, ...MEASUREMENTS };
export type UsualName = keyof typeof DETAILS | keyof typeof MEASUREMENTS;
