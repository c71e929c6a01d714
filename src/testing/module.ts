/** For tests that need a module, whatever it is about: the server has each of its records. */
import { nothing } from 'lit-html';
import type { Module } from '../records/modules.ts';
import type { ModuleName } from '../sync/modules.ts';

type Records = NonNullable<Module['records']>;

interface More extends Partial<Omit<Module, 'tile' | 'records'>> {
  readonly tile?: Partial<Module['tile']>;
  readonly records?: Partial<Records>;
}

export const aModule = (name: ModuleName, { tile, records, ...more }: More = {}): Module => ({
  name,
  allowed: () => true,
  tile: { id: name, label: '', icon: nothing as never, badge: name, open: () => {}, ...tile },
  loaders: {},
  refresh: { text: '', loaders: [] },
  records: {
    key: (id) => id,
    sentAs: [],
    find: async () => true,
    renew: async () => undefined,
    page: () => 'pageMenu',
    below: ['pageMenu'],
    missing: '',
    ...records,
  },
  ...more,
});
