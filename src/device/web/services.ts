/** The device's services on web standards, over one database. */
import type { Services } from '../services.ts';
import { Database, type TableDescriptions } from './storage/database.ts';
import { webDialogs } from './dialogs.ts';
import { FILES_TABLE, webFiles } from './storage/files.ts';
import { webLinks } from './links.ts';
import { webMail } from './mail.ts';
import { OWN_TABLE } from './storage/own-values.ts';
import { webDevice, webNetwork } from './phone.ts';
import { SECRETS_TABLE, webVault } from './storage/vault.ts';

export function webServices(options: { database: string; tables: TableDescriptions }): Services {
  const database = new Database(options.database, {
    ...options.tables,
    [OWN_TABLE]: {},
    [SECRETS_TABLE]: {},
    [FILES_TABLE]: {},
  });
  const files = webFiles(database);
  return {
    DataStorage: database,
    Vault: webVault(database),
    Files: files,
    Dialogs: webDialogs(),
    Mail: webMail,
    Links: webLinks(files),
    Network: webNetwork,
    Device: webDevice(database),
  };
}
