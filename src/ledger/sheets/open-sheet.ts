/*
 * Turns a kept sheet and its unsaved changes into what a screen shows and calls, and answers which
 * seat may change what. `openSheet` lays the changes over the given sheet and hands the keeper's
 * methods on. The rights begin with `isEditableFor`, which the checks for a set of changes and for
 * a single field both ask first.
 */
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { sheetPermissionKeys } from '#model/records/characters/sheet-permissions.ts'
import { mayEditSheetField } from '#model/rules/characters/may-edit-sheet-field.ts'
import { isClash } from '#model/rules/characters/merge-sheet.ts'
import { sheetLockFault } from '#model/rules/characters/sheet-locks.ts'
import { writtenInSheet } from '#model/rules/characters/written-in-sheet.ts'
import { hasEdits, type IsLocked, parted, withDraft } from './sheet-draft.ts'
import type { keepSheet, KeptSheet } from './sheet-keeper.ts'
import type { OpenSheet } from './sheet-requests.ts'
import type { Rights } from '#model/records/actor.ts'

/**
 * `sheet` comes in without the user's changes and goes out with them on top.
 */
type Given = Pick<
  OpenSheet,
  'sheet' | 'revision' | 'purse' | 'holdings' | 'isLost' | 'isEditable' | 'manualAllowed' | 'mayChange'
>

/** A sheet as it is kept, with what the user has changed in it. */
export function openSheet(keeper: ReturnType<typeof keepSheet>, changes: KeptSheet, given: Given): OpenSheet {
  const { sent, broughtBack, isSaving, error, notice } = changes
  // Locked fields stay out of the `sheet` that is shown, and are told of in `lockedOut` instead.
  const { open: draft, locked } = parted(changes.draft, keeper.isLocked)
  // `sent` outlasts a save that got no answer, so even mere hits in it count as written once
  // nothing is being saved.
  const isWritten = hasEdits(draft) || (sent !== undefined && (hasEdits(sent.draft) || !isSaving))
  // Later layers win: with 20 hit points, none of them temporary, a hit of 3 being saved and a new
  // one of 2, the sheet shows 17, then 15.
  return {
    ...given,
    id: keeper.id,
    sheet: withDraft({ ...given.sheet, ...sent?.fields }, draft),
    written: writtenInSheet(given.sheet, { ...given.sheet, ...draft.to }),
    lockedOut: writtenInSheet(given.sheet, { ...given.sheet, ...locked.to }),
    isLocked: given.isEditable && !sheetPermissionKeys.some(given.mayChange),
    // Presses of the quick buttons save themselves, unless that failed.
    isDirty: isWritten || (draft.taps.length > 0 && !isSaving),
    isWritten,
    isBroughtBack: broughtBack !== undefined,
    isUntouched: broughtBack === changes.draft,
    isSaving,
    error,
    isClashing: isClash(error),
    notice,
    change: keeper.change,
    spend: keeper.spend,
    changeHitPoints: keeper.changeHitPoints,
    save: keeper.save,
    decide: keeper.decide,
    discard: keeper.discard,
    openDraft: keeper.openDraft,
    giveUp: keeper.giveUp,
    wait: keeper.wait,
  }
}

export function isEditableFor({ role, purseIds }: Rights, { id, sheetReadOnlyForDm }: Purse): boolean {
  // The read-only mark binds the DM alone; any other seat needs the purse among its own.
  return role === 'dm' ? !sheetReadOnlyForDm : purseIds.includes(id)
}

/** Whether the DM has closed to this seat what somebody has changed already. */
export function isLockedFor(
  seat: Rights,
  { purse, sheet }: { purse: Purse; sheet: CharacterSheet },
  { from, to }: Parameters<IsLocked>[0],
): boolean {
  // Both sides are built on the same sheet, so they differ in nothing but the change itself.
  return (
    !isEditableFor(seat, purse) || sheetLockFault(purse, seat, { ...sheet, ...from }, { ...sheet, ...to }) !== undefined
  )
}

export function maySeatChange(seat: Rights, purse: Purse, field: keyof CharacterSheet): boolean {
  if (!isEditableFor(seat, purse) || field === 'version') return false
  // Experience and milestone level have no permission of their own here: both are asked for as
  // `level`.
  const isAward = field === 'xp' || field === 'milestoneLevel'
  // Field permissions don't hold the DM back, who has passed `isEditableFor` by now.
  return seat.role === 'dm' || mayEditSheetField(purse, isAward ? 'level' : field)
}
