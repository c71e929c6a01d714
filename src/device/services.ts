/**
 * What the device gives the client: one typed interface for each service.
 * The bridge names them; `web/` builds them on web standards.
 */
import type { IDBPTransaction } from 'idb';

/** A text encrypted with a key that can't leave the device. */
export interface Sealed {
  readonly iv: Uint8Array<ArrayBuffer>;
  readonly data: ArrayBuffer;
}

type Transaction = IDBPTransaction<unknown, string[], IDBTransactionMode>;

/** Why something was not kept. Nothing of the transaction is in the database then. */
export class StorageFailure extends Error {
  /** `lost` for a value that is stored, but can't be read any more. */
  readonly reason: 'full' | 'lost' | 'failed';

  constructor(reason: StorageFailure['reason'], message: string, cause?: unknown) {
    super(message, { cause });
    this.name = 'StorageFailure';
    this.reason = reason;
  }
}

export type Durability = 'strict' | 'relaxed';

/** Where a value was stored that can't be read any more. */
export interface LostValue {
  readonly table: string;
  readonly key: IDBValidKey;
}

export interface DataStorage {
  /**
   * Runs `work` in one transaction over the named tables and answers its result, but only once the
   * transaction has completed: a full disk reports success first and aborts afterwards.
   * Inside `work` only the transaction's own operations may be awaited. A throw undoes everything.
   * What is `relaxed` is answered sooner and may be lost when the power fails.
   */
  transact(
    tables: readonly string[],
    mode: 'readonly' | 'readwrite',
    work: (transaction: Transaction) => unknown,
    durability?: Durability,
  ): Promise<unknown>;
  /** Asks the system never to clear what is kept; best once there is something to lose, after a login. */
  persist(): Promise<boolean>;
  /** Done once the system has cleared what was kept, before this run or while it lasts. */
  whenCleared(): Promise<void>;
  /**
   * Where a transaction finds no room, `makeWay` is asked for some, and the transaction begins anew; it
   * fails once that answers false: there is nothing left that could go.
   */
  onFull(makeWay: () => Promise<boolean>): void;
  /**
   * Where a transaction meets a value that can't be read any more, `replace` is told of all that are lost in these
   * tables, and the transaction begins anew. What `replace` reads itself must not be among them.
   */
  onLost(tables: readonly string[], replace: (lost: readonly LostValue[]) => Promise<void>): void;
}

export interface Vault {
  seal(text: string): Promise<Sealed>;
  /** Undefined when the key is lost that it was sealed with. */
  unseal(sealed: Sealed): Promise<string | undefined>;
  /**
   * Protected texts by name; one that was never set, or can't be read any more, answers the empty
   * text. Setting the empty text removes it.
   */
  getSecret(name: string): Promise<string>;
  setSecret(name: string, text: string): Promise<void>;
}

export interface Files {
  /**
   * Keeps a file and answers its address, which stays good after a restart: one of its own, or for a
   * copy of what can be had again the given one, whose last file goes. Nothing makes way for a copy.
   */
  write(file: File, copyOf?: string): Promise<string>;
  read(address: string): Promise<File | undefined>;
  remove(...addresses: string[]): Promise<void>;
  /** For each address whether a file is kept there. */
  have(addresses: readonly string[]): Promise<boolean[]>;
  /** Of all that is kept, the addresses that begin so, each with the bytes that its file has. */
  sizes(beginning: string): Promise<ReadonlyMap<string, number>>;
}

/** A few short texts for the next page in this window, kept at once: one that goes has no time left to wait. */
export interface Notes {
  /** Undefined removes it. */
  write(name: string, text: string | undefined): void;
  read(): readonly (readonly [name: string, text: string])[];
}

/** Why there is no picture. */
export class CameraFailure extends Error {
  readonly reason: 'no camera' | 'not allowed' | 'no picture' | 'too large';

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
  /** One that the user takes now, made as small as asked for. */
  take(size: PictureSize): Promise<File | undefined>;
  /** One of the photo library, in its own size and without where it was taken; in bytes it must not be larger than this. */
  pick(largest: number): Promise<File | undefined>;
}

/** Reads the codes on doors and machines. */
export interface Scanner {
  /** What the code that the camera sees says, or what the user types instead; undefined when they close it. */
  scan(): Promise<string | undefined>;
}

interface TransferOptions {
  /** In milliseconds: a transfer without progress for so long fails with a `TimeoutError`. */
  readonly idleTimeout: number;
  readonly signal?: AbortSignal | undefined;
  /** Called whenever some bytes were sent or received. */
  readonly onProgress?: (() => void) | undefined;
}

export interface Answer<Body> {
  readonly status: number;
  /** Where it came from in the end. */
  readonly url: string;
  readonly body: Body;
}

/** Carries files to and from a server, however long a slow network takes for them. */
export interface Transfer {
  /** Answers the server's reply. */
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
  /** The number of the pressed button, from 1; 0 when the dialog was closed without a choice. */
  confirm(
    text: string,
    title: string,
    buttons: readonly string[],
    /** The last button takes something away for good: it must not invite to be pressed. */
    isLoss?: boolean,
  ): Promise<number>;
  /** Closes the open dialog without a choice, or `all` that wait behind it too; false when none is open. */
  dismiss(all?: boolean): Promise<boolean>;
}

export interface MailMessage {
  readonly to: readonly string[];
  readonly subject: string;
  readonly body: string;
}

export interface Mail {
  /** Opens the composer; what is too long for a mail link goes along as a file. Nothing is sent without the user. */
  compose(message: MailMessage): Promise<void>;
}

export interface Coordinates {
  readonly latitude: number;
  readonly longitude: number;
}

/** Why the device doesn't tell where it is. */
export type NoPosition = 'no signal' | 'not allowed';

export interface Location {
  /**
   * Tells where the device is, as exactly as it can and whenever that changes, until the signal ends, or why
   * it doesn't.
   */
  follow(tell: (now: Coordinates | NoPosition) => void, signal: AbortSignal): void;
}

export interface Links {
  /** Opens an http, https, mailto, tel or sms address outside the client; false when it is none of these. */
  open(address: string): Promise<boolean>;
  /** Leads there with the app that the device has for it. */
  navigate(to: Coordinates): Promise<void>;
  /** Shows a file in the system's viewer; false when the device can't. */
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

export interface DeviceFacts {
  readonly platform: 'ios' | 'android' | 'browser';
  readonly osVersion: string;
  readonly model: string;
  /** Made at the first start and kept since. */
  readonly uid: string;
  /** Whether the client came from an app store. */
  readonly fromStore: boolean;
}

export interface Device {
  facts(): Promise<DeviceFacts>;
  vibrate(milliseconds: number): Promise<void>;
}

/** What the server tells the user outside the client, as it sends it. */
export interface PushMessage {
  /** The record that it is about: its kind and its id. */
  readonly boType?: unknown;
  readonly boId?: unknown;
  /** Whether it leads to the record; absent for yes. */
  readonly isClickable?: unknown;
  readonly message?: unknown;
  /** In the place of `message`. */
  readonly body?: unknown;
  /** The user has tapped it outside the client; else it came while they had the client in front. */
  readonly wasTapped: boolean;
}

export interface Push {
  /** Where push messages reach this device, as JSON text for the server; '' for nowhere, or where the browser doesn't say. */
  subscription(): Promise<string>;
  /** Whether the user can have notifications, and has said neither yes nor no. */
  isUndecided(): Promise<boolean>;
  /**
   * Subscribes with the server's public key, and answers like `subscription`. A user who is undecided
   * is asked, which takes a tap of theirs. Fails when the push service can't be reached.
   */
  subscribe(key: string): Promise<string>;
  /** Ends that, and takes away the notifications that are shown. */
  unsubscribe(): Promise<void>;
  onMessage(listener: (message: PushMessage) => void): void;
}

export interface Services {
  DataStorage: DataStorage;
  Vault: Vault;
  Files: Files;
  Notes: Notes;
  Camera: Camera;
  Scanner: Scanner;
  Transfer: Transfer;
  Dialogs: Dialogs;
  Mail: Mail;
  Links: Links;
  Location: Location;
  Network: Network;
  Device: Device;
  Push: Push;
}
