/*
 * Saves how bartering works, for the whole campaign or for a single NPC, by writing to the draft.
 * The campaign's rules carry a revision that rises with each save, while an NPC's settings have no
 * counter.
 */
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { npcBarterConfigSchema } from '../../records/npcs/npc-barter-config.ts'
import { npcBarterRulesSchema } from '../../records/npcs/npc-barter-rules.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { readNpcBarter } from '../../rules/npcs/barter/quote-npc-barter.ts'
import { defineCommand } from '../define-command.ts'
import { draftBarter, findNpc } from './barter-attempt.ts'

const revision = z.int().min(0)

/** The DM says how NPCs trade in this campaign. */
export const npcBarterRules = defineCommand({
  kind: 'npc-barter-rules',
  schema: z.object({ revision, rules: npcBarterRulesSchema, seenRecord: npcBarterRulesSchema.optional() }),
  describe: () => 'Change the rules for bartering',
  saves: 'rules',
  // A device without a connection counts its own revisions, so these alone don't tell.
  shown({ journal }, { revision: seen }) {
    // The rules are known to be what the sender saw only while the revisions agree; otherwise
    // there is nothing to show.
    const known = readNpcBarter(readWorld(journal.world))
    return known.revision === seen ? known.rules : undefined
  },
  terms({ journal }, { revision: seen, seenRecord }) {
    // A record sent along outweighs the number: two devices may both stand at revision 3 with
    // different rules, and comparing the rules themselves tells them apart.
    const known = readNpcBarter(readWorld(journal.world))
    return {
      'The barter rules changed. Reload before saving.': seenRecord
        ? [known.rules, seenRecord]
        : [known.revision, seen],
    }
  },
  run(context, { rules }) {
    const barter = draftBarter(context)
    Object.assign(barter, { rules, revision: barter.revision + 1 })
    context.writeEvent({ summary: 'NPC barter rules updated.' })
  },
})

/** The DM gives one NPC its own way of trading. */
export const npcBarterNpc = defineCommand({
  kind: 'npc-barter-npc',
  schema: z.object({ npcId: id, before: npcBarterConfigSchema.nullable(), config: npcBarterConfigSchema.nullable() }),
  describe: () => 'Change how an NPC barters',
  terms: "This NPC's barter settings changed. Reload before saving.",
  saves: 'config',
  run(context, { npcId, config }) {
    // Read from the state before the command, so what is returned below is the old settings even
    // though the draft has changed by then.
    const npc = findNpc(context, npcId)
    const draft = context.draft.journal.world?.npcs.find((each) => each.id === npcId)
    if (!draft) return
    if (config) draft.barter = config
    else delete draft.barter
    return npc.barter
  },
})
