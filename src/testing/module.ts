/** A module for tests that need any. The server has each of its records. */
import { nothing } from 'lit-html';
import type { Module } from '../records/modules.ts';
import type { ModuleName } from '../sync/modules.ts';

type Records = NonNullable<Module['records']>;

interface More extends Partial<Omit<Module, 'name' | 'tile' | 'records'>> {
  readonly tile?: Partial<Module['tile']>;
  readonly records?: Partial<Records>;
}

export const aModule = (
  name: ModuleName,
  { allowed = () => true, tile, records, ...more }: More = {},
): Module => ({
  name,
  allowed,
  tile: { name, allowed, id: name, label: '', icon: nothing as never, badge: name, ...tile },
  open: () => {},
  loaders: {},
  refresh: { text: '', loaders: [] },
  records: {
    key: (id) => id,
    sentAs: [],
    find: async (id) => id,
    page: () => 'pageMenu',
    below: ['pageMenu'],
    missing: '',
    ...records,
  },
  ...more,
});
