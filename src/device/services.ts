/**
 * The interfaces of the device's services. The client calls them through the bridge; `web/` implements them.
 */
import type { IDBPTransaction } from 'idb';

/** A text encrypted with a key that can't leave the device. */
export interface Sealed {
  readonly iv: Uint8Array<ArrayBuffer>;
  readonly data: ArrayBuffer;
}

type Transaction = IDBPTransaction<unknown, string[], IDBTransactionMode>;

/** A transaction has failed, and has changed nothing. */
export class StorageFailure extends Error {
  /** `lost` means that a stored value can't be read any more. */
  readonly reason: 'full' | 'lost' | 'failed';

  constructor(reason: StorageFailure['reason'], message: string, cause?: unknown) {
    super(message, { cause });
    this.name = 'StorageFailure';
    this.reason = reason;
  }
}

export type Durability = 'strict' | 'relaxed';

/** The place of a stored value that can't be read any more. */
export interface LostValue {
  readonly table: string;
  readonly key: IDBValidKey;
}

export interface DataStorage {
  /**
   * Runs `work` in one transaction over the named tables. Resolves to its result only when the transaction
   * has completed: on a full disk, operations succeed at first and the transaction aborts afterwards. Inside
   * `work` only the transaction's own operations may be awaited. If it throws, the transaction is rolled
   * back. `relaxed` is faster, but the data may be lost when the power fails.
   */
  transact<T>(
    tables: readonly string[],
    mode: 'readonly' | 'readwrite',
    work: (transaction: Transaction) => T | Promise<T>,
    durability?: Durability,
  ): Promise<T>;
  /**
   * Asks the browser never to clear the stored data. Called after a log-in, when there is something to lose.
   */
  persist(): Promise<boolean>;
  /** Resolves when the system has cleared the stored data, while the client runs or since its last start. */
  whenCleared(): Promise<void>;
  /**
   * When the disk is too full for a transaction, `evict` is called to free some space, and the transaction
   * runs again. It fails when `evict` resolves to false: then nothing is left that could be removed.
   */
  onFull(evict: () => Promise<boolean>): void;
  /**
   * When a transaction finds a value that can't be read any more, `replace` is called with all lost values of
   * these tables, and the transaction runs again. `replace` must not read any of them.
   */
  onLost(tables: readonly string[], replace: (lost: readonly LostValue[]) => Promise<void>): void;
}

export interface Vault {
  seal(text: string): Promise<Sealed>;
  /** Undefined if the key that it was encrypted with is lost. */
  unseal(sealed: Sealed): Promise<string | undefined>;
  /** Encrypted texts by name. '' is returned for a missing or lost text, and removes one when it is set. */
  getSecret(name: string): Promise<string>;
  setSecret(name: string, text: string): Promise<void>;
}

export interface Files {
  /**
   * Stores a file, and returns its address, which stays valid after a restart. With `copyOf`, the file is
   * only a copy of one that can be downloaded again: it is stored under that address and replaces the file
   * there. On a full disk nothing is evicted for a copy.
   */
  write(file: File, copyOf?: string): Promise<string>;
  read(address: string): Promise<File | undefined>;
  /**
   * A small copy of the middle of a picture, for lists: forty large pictures would take a gigabyte of memory. It
   * is made when it is first read, stored if there is room, and removed with its picture.
   */
  readThumbnail(address: string): Promise<Blob | undefined>;
  remove(...addresses: string[]): Promise<void>;
  /** Tells for each address whether a file is stored there. */
  have(addresses: readonly string[]): Promise<boolean[]>;
  /** The sizes in bytes of all files whose address begins with the prefix, by address. */
  sizes(prefix: string): Promise<ReadonlyMap<string, number>>;
}

/**
 * Short texts that outlive a reload of the window. They are stored synchronously: a closing page can't wait.
 */
export interface Notes {
  /** Undefined removes it. */
  write(name: string, text: string | undefined): void;
  read(): readonly (readonly [name: string, text: string])[];
}

/** Why there is no picture. */
export class CameraFailure extends Error {
  readonly reason: 'no camera' | 'not allowed' | 'in use' | 'no picture' | 'too large';

  constructor(reason: CameraFailure['reason'], cause?: unknown) {
    super(reason, { cause });
    this.name = 'CameraFailure';
    this.reason = reason;
  }
}

export interface PictureSize {
  /** In pixels, held upright; a picture that lies on its side may be as wide as this is high. */
  readonly width: number;
  readonly height: number;
  /** Of the JPEG file, from 0 to 100. */
  readonly quality: number;
}

/** Pictures come as upright JPEG files; none when the user has taken none. */
export interface Camera {
  /** Lets the user take a picture, which is scaled down to the size. */
  take(size: PictureSize): Promise<File | undefined>;
  /** Lets the user choose from the photo library. The picture keeps its size, but not its position data. */
  pick(mostBytes: number): Promise<File | undefined>;
}

/** Scans the codes on doors and machines. */
export interface Scanner {
  /** The text of a code, scanned or typed; undefined if the user closes the scanner. */
  scan(): Promise<string | undefined>;
}

interface TransferOptions {
  /** In milliseconds: a transfer without progress for so long fails with a `TimeoutError`. */
  readonly idleTimeout: number;
  readonly signal?: AbortSignal | undefined;
}

export interface Answer<Body> {
  readonly status: number;
  /** The final address, after redirects. */
  readonly url: string;
  readonly body: Body;
}

/** Uploads and downloads files, however slow the network is. */
export interface Transfer {
  upload(
    url: string,
    form: FormData,
    headers: Readonly<Record<string, string>>,
    options: TransferOptions,
  ): Promise<Answer<string>>;
  download(url: string, options: TransferOptions): Promise<Answer<Blob>>;
}

export interface Dialogs {
  alert(text: string, title: string, button: string): Promise<void>;
  /** Resolves to the number of the pressed button, from 1, or to 0 if the dialog was closed without one. */
  confirm(
    text: string,
    title: string,
    buttons: readonly string[],
    /** The last button deletes something for good, so it isn't drawn as the main one. */
    isLoss?: boolean,
  ): Promise<number>;
  /** Closes the open dialog without a choice; with `all`, those that wait, too. False if none is open. */
  dismiss(all?: boolean): Promise<boolean>;
}

export interface MailMessage {
  readonly to: readonly string[];
  readonly subject: string;
  readonly body: string;
}

export interface Mail {
  /** Opens the user's mail app with the message. They send it themselves. A long text becomes a file. */
  compose(message: MailMessage): Promise<void>;
}

export interface Coordinates {
  readonly latitude: number;
  readonly longitude: number;
}

/** Why the position is unknown. */
export type NoPosition = 'no signal' | 'not allowed';

export interface Location {
  /** Calls the listener with each new position, or with why it is unknown, until the signal aborts. */
  follow(listener: (position: Coordinates | NoPosition) => void, signal: AbortSignal): void;
}

export interface Links {
  /** Opens a page, a mail, a call or an app store outside the client. False for any other kind of address. */
  open(address: string): Promise<boolean>;
  /** Opens the phone's navigation app with this destination. */
  navigate(to: Coordinates): Promise<void>;
  /** Opens a file in the system's viewer. False if the device can't. */
  launchApp(file: File): Promise<boolean>;
}

export type ConnectionType =
  | 'unknown'
  | 'ethernet'
  | 'wifi'
  | '2g'
  | '3g'
  | '4g'
  | 'cellular'
  | 'none';

export interface Network {
  connection(): Promise<ConnectionType>;
}

export interface PhoneFacts {
  readonly platform: 'ios' | 'android' | 'browser';
  readonly osVersion: string;
  readonly model: string;
  /** Created at the first start on this device. */
  readonly uid: string;
  /** Whether the client came from an app store. */
  readonly fromStore: boolean;
}

export interface Phone {
  facts(): Promise<PhoneFacts>;
  vibrate(milliseconds: number): Promise<void>;
}

/** A push message, as the server sends it. */
export interface PushMessage {
  /** The record that it is about: its kind and its id. */
  readonly boType?: unknown;
  readonly boId?: unknown;
  /** Whether a tap opens the record; absent for yes. */
  readonly isClickable?: unknown;
  readonly message?: unknown;
  /** Instead of `message`. */
  readonly body?: unknown;
  /** True if the user has tapped the notification; false if the message came while the client was open. */
  readonly wasTapped: boolean;
}

export interface Push {
  /** The push subscription, as JSON text for the server; '' for none, or if the browser doesn't answer. */
  subscription(): Promise<string>;
  /** What the user has decided about notifications; undefined where the browser has none. */
  permission(): Promise<NotificationPermission | undefined>;
  /**
   * Subscribes with the server's public key, and returns the same as `subscription`. Asks an undecided user
   * for permission, which browsers allow only after a tap. Throws if the push service can't be reached.
   */
  subscribe(key: string): Promise<string>;
  /** Ends the subscription, and closes the notifications on screen. */
  unsubscribe(): Promise<void>;
  onMessage(listener: (message: PushMessage) => void | Promise<void>): void;
}

export interface Services {
  storage: DataStorage;
  vault: Vault;
  files: Files;
  notes: Notes;
  camera: Camera;
  scanner: Scanner;
  transfer: Transfer;
  dialogs: Dialogs;
  mail: Mail;
  links: Links;
  location: Location;
  network: Network;
  phone: Phone;
  push: Push;
}
