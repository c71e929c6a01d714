/** Creates all services of the device, on web standards and with one database. */
import type { Services } from '../services.ts';
import { Database, type TableDescriptions } from './storage/database.ts';
import { webCamera } from './camera/camera.ts';
import { webDialogs } from './dialogs.ts';
import { FILES_TABLE, SIZES_TABLE, THUMBNAILS_TABLE, webFiles } from './storage/files.ts';
import { webLinks } from './links.ts';
import { webLocation } from './location.ts';
import { webMail } from './mail.ts';
import { webNotes } from './storage/notes.ts';
import { webPhone, webNetwork } from './phone.ts';
import { webPush } from './push.ts';
import { webScanner } from './scanner/scanner.ts';
import { webThumbnails } from './storage/thumbnails.ts';
import { SECRETS_TABLE, webVault } from './storage/vault.ts';
import { webTransfer } from './transfer.ts';

export function webServices(options: { database: string; tables: TableDescriptions }): Services {
  const database = new Database(options.database, {
    ...options.tables,
    [SECRETS_TABLE]: {},
    [FILES_TABLE]: {},
    [SIZES_TABLE]: {},
    [THUMBNAILS_TABLE]: {},
  });
  const files = webFiles(database);
  return {
    storage: database,
    vault: webVault(database),
    files: { ...files, readThumbnail: webThumbnails(database, files) },
    notes: webNotes(options.database),
    camera: webCamera,
    scanner: webScanner,
    transfer: webTransfer,
    dialogs: webDialogs(),
    mail: webMail,
    links: webLinks,
    location: webLocation,
    network: webNetwork,
    phone: webPhone(database),
    push: webPush,
  };
}
