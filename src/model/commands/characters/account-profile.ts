import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { type CharacterSheet, characterSheetSchema } from '../../records/characters/character-sheet.ts'
import { id } from '../../records/fields.ts'
import { sheetWithoutPossessions } from '../../rules/characters/character-sheet-view.ts'
import { withEarned } from '../../rules/characters/experience.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'

interface AccountProfile {
  purseId: string
  /** The character, as its account knows it. */
  profileId: string
  sheet: CharacterSheet
}

/** Puts a character that its player keeps with their own account onto a purse. Money and goods stay the campaign's. */
export function putProfile(context: CommandContext, { purseId, profileId, sheet }: AccountProfile): void {
  must(context.actor.role === 'dm', 'Ask the DM to import the character into this campaign.')
  const purse = context.find('purses', purseId)
  if (purse?.kind !== 'character') refuse('Character no longer exists.')
  const { name, portrait } = sheet
  purse.name = name
  if (portrait) purse.portrait = portrait
  else delete purse.portrait
  purse.sheet = sheetWithoutPossessions(withEarned(sheet, purse.sheet))
  purse.profileId = profileId
  purse.sheetRevision = (purse.sheetRevision ?? 0) + 1
  context.writeEvent({
    summary: `Imported character profile: ${name}; existing funds and inventory preserved`,
    purseId,
  })
}

/** Lets go of a character that a player keeps with their own account; what was taken from it stays. */
export function detachProfile(context: CommandContext, profileId: string): void {
  must(context.actor.role === 'dm', 'Ask the DM to detach this account profile.')
  for (const { id: purseId, profileId: linked } of context.before.purses) {
    const purse = linked === profileId ? context.find('purses', purseId) : undefined
    delete purse?.profileId
    delete purse?.sheetReadOnlyForDm
  }
}

/* In a shared room only the server does either: it knows whose characters these are, and what the DM has approved. */

export const profileImport = defineCommand({
  kind: 'profile-import',
  schema: z.strictObject({ purseId: id, profileId: id, sheet: characterSheetSchema }),
  describe: () => 'Import a character from an account',
  run: putProfile,
})

export const profileRelease = defineCommand({
  kind: 'profile-release',
  schema: z.strictObject({ profileId: id }),
  describe: () => 'Detach a character from its account',
  run: (context, { profileId }) => detachProfile(context, profileId),
})
