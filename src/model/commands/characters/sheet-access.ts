/*
 * Three commands change what a purse holds about its character: one switches a single sheet
 * permission, one opens or closes editing of the whole sheet, and one replaces the portrait. The
 * first two are for the DM and fetch their purse through the same helper, while players may send
 * the portrait too. Opening stores a baseline view of the sheet on the purse, and closing passes
 * that purse to `endEditing` and files the result in the journal.
 */
import { current } from '../../base/draft.ts'
import { isShowable } from '../../base/picture-size.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id, image } from '../../records/fields.ts'
import { sheetFieldLabels, sheetPermissionKeys } from '../../records/characters/sheet-permissions.ts'
import { characterSheetView, importedSheetOf } from '../../rules/characters/character-sheet-view.ts'
import { mayEditSheetField } from '../../rules/characters/may-edit-sheet-field.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'
import { endEditing } from '../end-editing.ts'

/**
 * The role is checked before the purse is looked up, so a player gets the same refusal whatever id
 * they send. A fund passes `ownPurse` but is turned away by its kind.
 */
function characterOf(context: CommandContext, purseId: string) {
  context.assertDm()
  const purse = context.ownPurse(purseId)
  return purse.kind === 'character' ? purse : refuse('Choose a character.')
}

/** Opens or locks one field of a sheet for its player. */
export const characterPermission = defineCommand({
  kind: 'character-permission',
  schema: z.object({ purseId: id, permission: z.enum(sheetPermissionKeys), allowed: z.boolean() }),
  describe: () => 'Change a character’s permissions',
  run(context, { purseId, permission, allowed }) {
    const purse = characterOf(context, purseId)
    // Only the named key changes. Spreading also copes with a purse that has no permissions yet.
    purse.permissions = { ...purse.permissions, [permission]: allowed }
    const outcome = allowed ? 'allowed' : 'restricted'
    context.writeEvent({ summary: `${purse.name}: ${sheetFieldLabels[permission]} ${outcome}`, purseId })
  },
})

/** Opens a sheet for editing; closing it keeps a report of what was edited. */
export const characterEditing = defineCommand({
  kind: 'character-editing',
  schema: z.object({ purseId: id, allowed: z.boolean() }),
  describe: () => 'Allow or lock character editing',
  run(context, { id: commandId, purseId, allowed }) {
    const purse = characterOf(context, purseId)
    // A missing flag counts as locked, so locking a sheet that was never opened writes no report
    // and no event. Opening twice stops here too, which keeps the first baseline from being
    // replaced by a half-edited sheet.
    if ((purse.editingAllowed ?? false) === allowed) return nothingChanged
    if (allowed) {
      const { before } = context
      purse.editBaseline = characterSheetView(current(purse), before.holdings, importedSheetOf(before, purseId))
      purse.editingAllowed = true
    } else {
      // The list is created with the first report, as a journal may not have one yet.
      context.draft.journal.editReports ??= []
      context.draft.journal.editReports.push(endEditing(context, purse, commandId))
    }
    const outcome = allowed ? 'opened' : 'closed; change report saved'
    context.writeEvent({ summary: `${purse.name}: character editing ${outcome}`, purseId })
    return undefined
  },
})

export const portrait = defineCommand({
  kind: 'portrait',
  forPlayers: true,
  schema: z.object({
    purseId: id,
    portrait: image.refine((picture) => picture.length <= 100_000 && isShowable(picture), 'This picture is too large.'),
  }),
  describe: ({ purseId }) => `Character portrait change · ${purseId}`,
  run(context, { purseId, portrait: picture }) {
    const purse = context.ownPurse(purseId)
    // The DM passes without a permission; a player needs this one field to be open to them.
    must(
      context.actor.role === 'dm' || mayEditSheetField(purse, 'portrait'),
      'Character editing is locked. Ask the DM to open editing.',
    )
    // This one binds only the DM: a sheet marked read-only for them refuses even though the check
    // above let them through.
    must(
      context.actor.role !== 'dm' || !purse.sheetReadOnlyForDm,
      'Only the profile owner can edit this character sheet.',
    )
    purse.portrait = picture
    // The picture is kept on the purse and, where there is a sheet, on that as well, so both must
    // change together.
    if (purse.sheet) purse.sheet.portrait = picture
    purse.sheetRevision = (purse.sheetRevision ?? 0) + 1
  },
})
