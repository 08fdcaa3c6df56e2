import type { Flag } from '../../database/schema.ts'

/** Tables of the server’s database. */
export interface CopyTables {
  /** A private copy of a campaign. */
  accountCopy: {
    id: string
    userId: string
    /** Which campaign it is a copy of. */
    campaignKey: string
    name: string
    createdAt: number
    /** The server wrote it when the campaign was deleted, and can make a room of it. */
    sharedRecovery: Flag
    /** What its parts hold together. */
    bytes: number
    /** 0 while its parts are being written: nobody sees it yet. */
    complete: Flag
  }
  /** The packed text of a copy: `{"payload": …}`. */
  accountCopyPart: { copyId: string; place: number; bytes: Uint8Array }
  /** Which files of maps a copy names. */
  accountCopyMedia: { userId: string; assetId: string; copyId: string }
  /** Rooms that were made of copies. The request's key tells a repeated request from a new one. */
  restoredRoom: { userId: string; requestKey: string; code: string }
}
