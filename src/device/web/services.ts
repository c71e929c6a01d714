/** The device's services on web standards, over one database. */
import type { Services } from '../services.ts';
import { Database, type TableDescriptions } from './database.ts';
import { VAULT_TABLES, webVault } from './vault.ts';

export function webServices({
  database: name,
  tables,
}: {
  database: string;
  tables: TableDescriptions;
}): Pick<Services, 'DataStorage' | 'Vault'> {
  const database = new Database(name, { ...tables, ...VAULT_TABLES });
  return { DataStorage: database, Vault: webVault(database) };
}
