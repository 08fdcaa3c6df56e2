import { sameCanonical } from '#model/base/canonical-json.ts'
import { coinNames } from '#model/base/money/coins.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { withHitPoints } from '#model/rules/characters/hit-points.ts'
import { afterLongRest, afterShortRest, type LastRests, restSince } from '#model/rules/characters/rest.ts'
import { mergeSheet } from '#model/rules/characters/merge-sheet.ts'

type SheetPart = Partial<CharacterSheet>
type HitPoints = Pick<CharacterSheet, 'hp' | 'tempHp'>

/** The sheet as a draft counts from it, while others go on: how its character had rested, and with which hit points. */
export interface Known {
  rests?: LastRests | undefined
  heard?: HitPoints | undefined
}

/** What the user changed and didn't save yet. All else in the sheet goes on following the campaign. */
export interface SheetDraft {
  /** The changed fields, as they were when the change began. */
  from: SheetPart
  to: SheetPart
  /** Hits and healing, as they came: they count from whatever the hit points are by now. */
  taps: readonly number[]
}

export const emptyDraft: SheetDraft = { from: {}, to: {}, taps: [] }

/** The sheet with the draft on top of it, as the fields show it and as it is saved. */
export function withDraft(sheet: CharacterSheet, { to, taps }: SheetDraft): CharacterSheet {
  // Healing goes up to the maximum that was just typed in.
  return { ...taps.reduce(withHitPoints, { ...sheet, maxHp: to.maxHp ?? sheet.maxHp }), ...to }
}

export function hasEdits({ to }: Pick<SheetDraft, 'to'>): boolean {
  return Object.keys(to).length > 0
}

export function isEmpty(draft: SheetDraft): boolean {
  return draft.taps.length === 0 && !hasEdits(draft)
}

/** A line of equipment in which nobody has written anything yet. */
export const emptyLine = { name: 'New item', quantity: 1, weight: 0, equipped: false, notes: '' }

/** Enter begins one more line also behind the last thing. */
export function withoutEmptyLines(draft: SheetDraft): SheetDraft {
  const { from, to, taps } = draft
  if (!to.equipment) return draft
  const equipment = to.equipment.filter((line) => !sameCanonical(line, emptyLine))
  return { ...compared(from, { ...to, equipment }), taps }
}

/** Whether the DM has locked what such a change is of. What others changed meanwhile is no part of it. */
export type IsLocked = (change: Pick<SheetDraft, 'from' | 'to'>) => boolean

/** Takes the fields apart that the DM has locked since: they wait until they are open again, and nothing waits for them. */
export function parted({ from, to, taps }: SheetDraft, isLocked: IsLocked): Record<'open' | 'locked', SheetDraft> {
  const isLockedField = ([field, value]: [string, unknown]) => {
    // Hit points that rose with their maximum wait with it.
    const isRaised = field === 'hp' && (to.hp ?? 0) > (from.maxHp ?? Infinity)
    return isLocked({ from, to: { ...from, ...(isRaised ? { maxHp: to.maxHp } : { [field]: value }) } })
  }
  const locked = Object.fromEntries(Object.entries(to).filter(isLockedField))
  const open = Object.fromEntries(Object.entries(to).filter(([field]) => !(field in locked)))
  return {
    open: { from: pick(from, open), to: open, taps },
    locked: { from: pick(from, locked), to: locked, taps: [] },
  }
}

/** Takes up what the user changed; a field that is back where it began is no change. */
export function edited(draft: SheetDraft, sheet: CharacterSheet, changes: SheetPart): SheetDraft {
  let { from, to, taps } = draft
  if (taps.length > 0 && ('hp' in changes || 'tempHp' in changes)) {
    // A number that is typed in is meant as it stands: from here on the hit points count as typed.
    const { hp, tempHp } = withDraft(sheet, draft)
    from = { hp: sheet.hp, tempHp: sheet.tempHp, ...from }
    to = { hp, tempHp, ...to }
    taps = []
  }
  return { ...compared({ ...pick(sheet, changes), ...from }, { ...to, ...changes }), taps }
}

/** Takes up a hit, or healing. */
export function tapped(draft: SheetDraft, sheet: CharacterSheet, by: number): SheetDraft {
  const shown = withDraft(sheet, draft)
  const { hp, tempHp } = withHitPoints(shown, by)
  if (hp === shown.hp && tempHp === shown.tempHp) return draft
  if (!('hp' in draft.to || 'tempHp' in draft.to)) return { ...draft, taps: [...draft.taps, by] }
  return edited(draft, sheet, { hp, tempHp })
}

/** The draft as it was sent, when it couldn't be saved, with what the user did meanwhile. */
export function rejoined(sent: SheetDraft, since: SheetDraft, sheet: CharacterSheet): SheetDraft {
  // What was written before goes on from where it began; the hit points are none but those on the sheet.
  const { hp: _, tempHp: _t, ...begun } = since.from
  const draft = edited({ ...sent, from: { ...begun, ...sent.from } }, sheet, since.to)
  return since.taps.reduce((next, by) => tapped(next, sheet, by), draft)
}

/** What an earlier page left; what the sheet has by now is no change. What was done since is newer. */
export function resumed(draft: SheetDraft, sheet: CharacterSheet, { was, is }: { was: SheetPart; is: SheetPart }) {
  const { to } = compared(pick(sheet, is), is)
  const left = joined({ from: pick(was, to), to, taps: [] }, sheet)
  return { ...draft, from: { ...left.from, ...draft.from }, to: { ...left.to, ...draft.to } }
}

/** What is left of it once others have rested or changed the hit points since `before`. */
export function caughtUp(
  draft: SheetDraft,
  sheet: CharacterSheet,
  before: Known,
  { rests = {} }: Known,
  isHeldBack: boolean,
): SheetDraft {
  const rest = before.rests && restSince(before.rests, rests)
  const after = withoutKnownCoins(rest ? rested(draft, sheet, rest) : draft, sheet)
  return before.heard ? recountedElsewhere(after, sheet, before.heard, isHeldBack) : after
}

/**
 * Coins of which the campaign has by now as many as were typed are no change: a DM and a player who both enter the same
 * purse would double it. All others count as a difference.
 */
function withoutKnownCoins(draft: SheetDraft, { coins }: CharacterSheet): SheetDraft {
  const { from, to, taps } = draft
  const known = coinNames.filter((coin) => coins[coin] === to.coins?.[coin] && coins[coin] !== from.coins?.[coin])
  if (!from.coins || known.length === 0) return draft
  const begun = { ...from.coins }
  for (const coin of known) begun[coin] = coins[coin]
  return { ...compared({ ...from, coins: begun }, to), taps }
}

/** What was used up before a rest is back with it, whether or not that was saved; what else was written goes on waiting. */
function rested(before: SheetDraft, sheet: CharacterSheet, rest: 'short' | 'long'): SheetDraft {
  const draft = joined(before, sheet)
  const written = withDraft(sheet, draft)
  const restored = rest === 'long' ? afterLongRest(written) : afterShortRest(written)
  const { to } = compared(sheet, { ...draft.to, ...restored })
  return { from: pick({ ...sheet, ...draft.from, hp: sheet.hp }, to), to, taps: rest === 'long' ? [] : draft.taps }
}

/**
 * What is left of it once somebody else has changed the hit points, which `were` others. Who came to the same number
 * counted the same hits: a DM writes them out of the fight. Whoever was helped up begins anew with death saves.
 */
function recountedElsewhere(
  draft: SheetDraft,
  sheet: CharacterSheet,
  were: HitPoints,
  isHeldBack: boolean,
): SheetDraft {
  if (were.hp === sheet.hp) return draft
  const { hp, tempHp } = withDraft({ ...sheet, ...were }, draft)
  // Hits alone are saved at once, unless it is somebody else's turn: nobody else counts them for want of seeing them.
  const isSame = (isHeldBack || hasEdits(draft)) && hp === sheet.hp
  const isUp = were.hp === 0 && sheet.hp > 0
  const settled = pick(sheet, { ...(isSame && { hp, tempHp }), ...(isUp && { deathSuccesses: 0, deathFailures: 0 }) })
  const to = { ...draft.to, ...settled, ...(isSame && { tempHp }) }
  return { ...compared({ ...draft.from, ...settled }, to), taps: isSame ? [] : draft.taps }
}

/** Puts what was written on top of the sheet as it is by now: where somebody else changed the same, one of them counts. */
export function decided({ from, to, taps }: SheetDraft, now: CharacterSheet, prefer?: 'mine' | 'theirs'): SheetDraft {
  const merged = mergeSheet(now, { before: { ...now, ...from }, sheet: { ...now, ...to } }, prefer)
  return { ...compared(now, pick(merged, to)), taps }
}

/** The draft with what others changed since in the same lists and texts: somebody may have reached another level. */
function joined(draft: SheetDraft, now: CharacterSheet): SheetDraft {
  try {
    return decided(draft, now)
  } catch {
    // Where only one of both can count, the user decides as they save.
    return draft
  }
}

/** The fields in which the second sheet differs. */
export function changedFields(before: CharacterSheet, sheet: CharacterSheet): SheetPart {
  return compared(before, sheet).to
}

function pick(sheet: SheetPart, fields: object): SheetPart {
  return Object.fromEntries(Object.keys(fields).map((field) => [field, sheet[field as keyof CharacterSheet]]))
}

/** As the field shows it: a sheet without any experience has none yet. */
const shown = (part: SheetPart, field: keyof CharacterSheet) => part[field] ?? (field === 'xp' ? 0 : undefined)

/** Only the fields that differ. */
function compared(from: SheetPart, to: SheetPart): Pick<SheetDraft, 'from' | 'to'> {
  const changed = (Object.keys(to) as (keyof CharacterSheet)[]).filter(
    (field) => !sameCanonical(shown(from, field), shown(to, field)),
  )
  const only = (part: SheetPart): SheetPart => Object.fromEntries(changed.map((field) => [field, part[field]]))
  return { from: only(from), to: only(to) }
}
