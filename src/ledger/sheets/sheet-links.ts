import { must } from '#model/base/refusal.ts'
import { isRecord } from '#model/base/is-record.ts'
import { unlinkFirst } from '#model/rules/characters/character-control.ts'
import { keepValue, type KeptKey, parseValue, readValue, ownersKey } from '#platform/device-values.ts'
import { sheetLinksPrefix } from '#rooms/account-service/character-sheet-change.ts'

/** A character of an account stands for one of a campaign on this device. */
export interface SheetLink {
  sheetId: string
  purseId: string
}

const isId = (id: unknown): id is string => typeof id === 'string' && id.length >= 1 && id.length <= 256

/** Full stops part the two ids, so those within them are encoded as well: else two campaigns could share a key. */
const encoded = (id: string) => encodeURIComponent(id).replaceAll('.', '%2E')

export function sheetLinksKey(accountId: string, campaignId: string): KeptKey {
  must(isId(accountId) && isId(campaignId), 'Open your account and campaign first.')
  return ownersKey`${sheetLinksPrefix}${encoded(accountId)}.${encoded(campaignId)}`
}

/** An account's links in a campaign: each sheet and each character once. */
export function readSheetLinks(
  accountId: string | null | undefined,
  campaignId: string | null | undefined,
): SheetLink[] {
  if (!isId(accountId) || !isId(campaignId)) return []
  const stored = parseValue(readValue(sheetLinksKey(accountId, campaignId)))
  const links: SheetLink[] = []
  for (const link of Array.isArray(stored) ? (stored as unknown[]) : []) {
    const { sheetId, purseId } = isRecord(link) ? link : {}
    if (!isId(sheetId) || !isId(purseId)) continue
    if (!links.some((known) => known.sheetId === sheetId || known.purseId === purseId)) links.push({ sheetId, purseId })
  }
  return links
}

interface LinkWish {
  accountId: string
  campaignId: string
  sheetId: string
  /** Empty: the sheet stands for nobody any more. */
  purseId: string
  /** The characters that this seat controls. */
  allowed: readonly string[]
}

/** The links as they would be; refuses what can't be linked, before anything is changed for it. */
export function linksWith(wish: LinkWish): SheetLink[] {
  const { accountId, campaignId, sheetId, purseId, allowed } = wish
  must(isId(sheetId), 'Choose a saved character sheet.')
  must(
    !purseId || (isId(purseId) && allowed.includes(purseId)),
    'Choose a character controlled by your current campaign seat.',
  )
  const others = readSheetLinks(accountId, campaignId).filter((link) => link.sheetId !== sheetId)
  must(!purseId || !others.some((link) => link.purseId === purseId), unlinkFirst)
  return purseId ? [...others, { sheetId, purseId }] : others
}

/** Links a sheet to a character, or to none. */
export function linkSheet(wish: LinkWish): SheetLink[] {
  const links = linksWith(wish)
  const key = sheetLinksKey(wish.accountId, wish.campaignId)
  must(keepValue(key, JSON.stringify(links)), 'This browser has no space left for the link. Nothing was changed.')
  return links
}
