/*
 * Renders the explanation of the copper that a ready quote still asks for, or nothing where there
 * is no such amount to explain. The quote supplies the amount and the negotiator's figures,
 * barterValuationBreakdown turns the amount into a breakdown, and PriceWhy shows it with one
 * joined note.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { type BarterOffer, quoteNpcBarter, readNpcBarter } from '#model/rules/npcs/barter/quote-npc-barter.ts'
import { barterValuationBreakdown } from '#model/rules/prices/barter-valuation.ts'
import { PriceWhy } from '#market/price-why.tsx'
import { signedBonus } from './lines.ts'
import type { QuoteState } from './replies.ts'

interface WhyAddProps {
  table: CampaignTable
  npc: Npc
  character: Purse
  offer: BarterOffer
  quote: QuoteState
  isDm: boolean
}

/** Where the missing coins come from; how the NPC counts, only the DM reads. */
export function WhyAdd({ table, npc, character, offer, quote: state, isDm }: WhyAddProps) {
  if (state.status !== 'ready') return null
  const { addCopper, kind, locked, bonus, cha, advantage } = state.quote
  // Only an unlocked check or refuse with a nonzero amount gets past this line.
  if (addCopper === 0 || locked || (kind !== 'check' && kind !== 'refuse')) return null
  const { acceptPercent } = readNpcBarter(readWorld(table.journal.world)).rules
  // The offer is quoted again under a made-up DM seat without purses. For other seats it stays
  // undefined, and the spread below then adds neither the two sides nor acceptPercent.
  const whole = isDm ? quoteNpcBarter(table, { id: 'local', name: '', role: 'dm', purseIds: [] }, offer) : undefined
  const breakdown = barterValuationBreakdown(addCopper, {
    npcName: npc.name,
    ...(whole && { given: whole.given, received: whole.received, acceptPercent }),
  })
  // A null Charisma and a normal advantage drop out, which can leave Persuasion alone.
  const negotiator = [
    `${character.name} negotiates: Persuasion ${signedBonus(bonus)}`,
    ...(cha === null ? [] : [`Charisma ${cha}`]),
    ...(advantage === 'normal' ? [] : [advantage]),
  ]
  // Filtering drops an absent or empty breakdown note, so no stray space is joined on.
  const note = [`${negotiator.join(', ')}.`, breakdown.note].filter(Boolean).join(' ')
  return (
    <div className="py-1 px-4">
      <PriceWhy breakdown={{ ...breakdown, note }} dm={isDm} label={`Why add ${formatCopper(breakdown.total)}?`} />
    </div>
  )
}
