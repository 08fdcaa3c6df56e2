/*
 * Sells one rumour and lets the buyer hear it. The quote, made on the table before the command,
 * decides whether the purse may buy and at what price; the charge follows. Then the sale is marked
 * on the draft, so that a later quote can tell who has bought it. The rumour quoted goes back for
 * comparison with the teaser and price the buyer saw.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { serviceRumourSchema } from '../../records/places/service-rumour.ts'
import { quoteRumourPurchase } from '../../rules/services/rumours.ts'
import { defineCommand } from '../define-command.ts'
import { inCoins, readSeen } from '../terms.ts'
import { writeThread } from '../npcs/write-thread.ts'
import {
  assertCustomer,
  assertProviderShown,
  chargeService,
  draftServices,
  playerLinkRefusal,
  writeServiceEvent,
} from './services.ts'

/** Somebody pays for a rumour, and hears it from its teller. */
export const serviceRumour = defineCommand({
  kind: 'service-rumour',
  forPlayers: true,
  playerLinkRefusal,
  ringsCoins: true,
  schema: z.strictObject({
    providerId: id,
    rumourId: id,
    purseId: id,
    /** The `before` of the quote that the customer agreed to. */
    before: z.string().max(100_000),
  }),
  describe: () => 'Purchase of a rumour',
  run(context, { id: commandId, providerId, rumourId, purseId }) {
    const services = draftServices(context)
    assertCustomer(context, purseId)
    assertProviderShown(context, providerId)
    const { before, now } = context
    const quote = quoteRumourPurchase(before, providerId, rumourId, purseId)
    const purse = findById(before.purses, purseId)
    // The purse must belong to a character of the party; the party's shared purse can't buy.
    must(purse?.kind === 'character' && !purse.nonParty, 'Buy rumours with a party character.')
    const { npcId, name, shopId } = quote.provider
    const { priceCopper: copper, text } = quote.rumour
    // The payment's id is derived from the command's, which ties it to this one purchase.
    const payment = { id: derivedId(commandId, '-payment'), purseId, copper, text: `Rumour · ${name}`, shopId }
    chargeService(context, payment, 'rumour')
    // The quote was read from the old table, so the rumour is looked up again in the draft, where
    // it can be changed.
    const provider = services.providers.find((each) => each.id === providerId)
    const rumour = provider?.rumours?.find((each) => each.id === rumourId) ?? refuse('This rumour is gone.')
    if (text === undefined) {
      // A player's copy: what the rumour tells comes with the room's answer.
      rumour.boughtBy = [...(rumour.boughtBy ?? []), purseId]
      // For a rumour sold once to the whole party, this mark stands for the sale on a copy that
      // lacks the text.
      if (rumour.once === 'party') rumour.boughtByParty = true
    } else {
      // Where the text is known, the buyer is recorded under `buyers` and the text goes into the
      // buyer's thread with the teller.
      rumour.buyers = [...(rumour.buyers ?? []), purseId]
      writeThread(context, { npcId, purseId }, { id: derivedId(commandId, '-rumour'), author: 'npc', text, at: now })
    }
    // The event names teller and provider but not what was told, since events may reach others
    // than the buyer.
    const npc = before.journal.world?.npcs.find((each) => each.id === npcId)
    writeServiceEvent(context, `Rumour bought from ${npc?.name} at ${name}.`, { purseId })
    return quote.rumour
  },
  terms(_, { before }, now) {
    // Only the price and the teaser are compared, as these are what a buyer sees before paying.
    const seen = readSeen(before, 'rumour', serviceRumourSchema)
    return {
      'The price or details changed. Review again before buying.': inCoins(
        now.priceCopper,
        seen?.priceCopper,
        now.teaser,
        seen?.teaser,
      ),
    }
  },
})
