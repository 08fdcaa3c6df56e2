/*
 * Defines the shape of a player file and builds one from fields of unknown content.
 * parsePlayerFileContent checks the required parts from coarse to fine, so the message names the
 * first thing lacking, and then reads the optional parts through their own normalizers. Kind and
 * version pass through unchanged, since parsePlayerFile has matched them before.
 */
import { must } from '#model/base/refusal.ts'
import { coinNames } from '#model/base/money/coins.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readImportedSheets } from '#model/records/lists/imported-sheets.ts'
import { readLoanRecords } from '#model/records/lists/loan-record.ts'
import { readListingRecords } from '#model/records/lists/read-listings.ts'
import { readRoster, type RosterEntry } from '#model/records/lists/roster-entry.ts'
import { fieldsOf, type StoredFields } from '#model/records/lists/stored-list.ts'
import { normalizeMessages } from '#model/records/notes/chat-note.ts'
import { normalizeHandouts } from '#model/records/notes/handout.ts'
import { normalizeSeatLock, type SeatLock } from '../lock/seat-lock.ts'

/** A player's part of a campaign, for a device of the player's own. */
export interface PlayerFile
  extends
    Pick<CampaignTable, 'realm' | 'shops' | 'purses' | 'stock' | 'holdings' | 'handouts'>,
    Partial<Pick<CampaignTable, 'notes' | 'listings' | 'loans' | 'sheets'>> {
  kind: 'velto-table'
  version: 1
  exportedAt: number
  seatLock?: SeatLock
  roster?: readonly RosterEntry[]
}

const incomplete = 'That player file is incomplete.'

/**
 * An empty string counts as missing, and so does a value that has no fields at all.
 */
const hasTexts = (record: unknown, ...names: string[]) => {
  const fields = fieldsOf(record)
  return names.every((name) => typeof fields?.[name] === 'string' && fields[name] !== '')
}

/** A purse with all its coins counted. */
export function isReadablePurse(record: unknown): boolean {
  // Number.isFinite converts nothing, so a coin given as '5' or left out fails, while 0 passes. A
  // purse with coins {} is therefore refused.
  const coins = fieldsOf(fieldsOf(record)?.['coins'])
  return hasTexts(record, 'id', 'name') && coinNames.every((coin) => Number.isFinite(coins?.[coin]))
}

const isFilled = (value: unknown): value is unknown[] => Array.isArray(value) && value.length > 0

export function parsePlayerFileContent(given: StoredFields): PlayerFile {
  const { realm, shops, purses, stock, holdings } = given
  must(fieldsOf(realm), 'That player file has no price settings.')
  must(isFilled(shops), 'That player file has no shops.')
  must(isFilled(purses), 'That player file has no characters.')
  must(Array.isArray(stock) && Array.isArray(holdings), incomplete)
  // Relies on the array checks above. Holdings need only be records, so [null] is refused and an
  // empty list passes.
  must(
    shops.every((shop) => hasTexts(shop, 'id', 'name')) &&
      purses.every(isReadablePurse) &&
      holdings.every(fieldsOf) &&
      stock.every((line) => hasTexts(line, 'id', 'shopId', 'name')),
    incomplete,
  )
  const lists = {
    notes: normalizeMessages(given['notes']),
    roster: readRoster(given['roster']),
    loans: readLoanRecords(given['loans']),
    sheets: readImportedSheets(given['sheets']),
  }
  // Takes the raw optional values out of rest, so that one which its reader drops can't slip
  // through the spread below. Handouts and exportedAt may stay in, as they are overwritten.
  const { notes: _n, roster: _r, loans: _l, sheets: _s, listings: _i, seatLock: _k, ...rest } = given
  const seatLock = normalizeSeatLock(given['seatLock'])
  // An exportedAt that is missing, 0 or not a number becomes the current time. Of the optional
  // lists, only listings survive when empty: openPlayerFile then replaces the device's listings
  // with none, whereas a missing list keeps them.
  return {
    ...(rest as unknown as PlayerFile),
    exportedAt: Number(given['exportedAt']) || Date.now(),
    handouts: normalizeHandouts(given['handouts']),
    ...(Array.isArray(given['listings']) && { listings: readListingRecords(given['listings']) }),
    ...Object.fromEntries(Object.entries(lists).filter(([, list]) => list.length > 0)),
    ...(seatLock && { seatLock }),
  }
}
