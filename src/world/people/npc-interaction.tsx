/*
 * Shows an NPC's goods and the conversation with each character, and lets the DM stock and fund
 * them. One hook works out from the seat, the address and the threads who is speaking, whether the
 * NPC is present, and whether there is something to talk about. Its result is passed down to the
 * messages, so that the choice of speaker has one owner. The goods are filtered from the table's
 * holdings, and the DM's changes to them go out as commands.
 */
import { useLocation } from '@tanstack/react-router'
import { useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper, emptyCoins, maxCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { must } from '#model/base/refusal.ts'
import { sameParts } from '#model/base/same-parts.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { Conversation } from '#model/records/npcs/conversation.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { type ItemDetails, itemDetailsError } from '#model/rules/items/item-details.ts'
import { npcTradesAlone } from '#model/rules/npcs/barter/barter-lines.ts'
import { controlsNpc, npcPresentForGroups } from '#model/rules/npcs/npc-presence.ts'
import { seatStandpoints, purseStandpoints } from '#model/rules/party/group-members.ts'
import { unanswered } from '#model/rules/review/message.ts'
import { ItemDetailsFields } from '#party/items/item-details-fields.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { WorldActionButton, WorldActionForm } from '#shell/world-action-form.tsx'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { BarterLotArt } from '../counter/lot-tile.tsx'
import { npcServiceEntries } from '../talk/services/entries.ts'
import { useTalkingWith } from '../talk/talking-with.ts'
import { NpcThread } from './npc-thread.tsx'

/** The conversation that a link leads to, by its id. */
export const useSoughtTalk = () => useLocation({ select: ({ search }) => (search as { talk?: string }).talk ?? '' })

/** Who speaks with an NPC here, and what they have said. */
export function useNpcTalk(npc: Npc, table: CampaignTable) {
  const seat = useSeat()
  useTalkingWith(npc.id)
  const threads = readWorld(table.journal.world).conversations.filter((thread) => thread.npcId === npc.id)
  // The DM may speak as any character of the party. A player gets their own, and also those with a
  // thread among the ones found above, so that such a conversation can be opened.
  const speakers = table.purses.filter(
    ({ id, kind, nonParty }) =>
      kind === 'character' &&
      !nonParty &&
      (seat.role === 'dm' || seat.purseIds.includes(id) || threads.some(({ purseId }) => purseId === id)),
  )
  const sought = useSoughtTalk()
  // The choice is stored with the link that was current when it was made. When the address names
  // another conversation, the old choice stops counting without an effect to reset it: one made
  // under talk "a" is ignored once the address says "b".
  const [chosen, setChosen] = useState({ id: '', sought })
  const choose = (id: string) => setChosen({ id, sought })
  // Whoever waits for an answer is heard first; else the last conversation goes on.
  const asking = threads.filter((thread) => controlsNpc(npc, seat) && unanswered(thread).length > 0)
  // A thread without messages counts as 0 and so comes after those with a later time.
  const lastSaid = ({ messages }: Conversation) => messages.at(-1)?.at ?? 0
  // The order is the linked thread, then the first that waits for an answer from this seat, then
  // the one with the latest message. `toSorted` copies, so the filtered list keeps its order for
  // the others who use it. Without threads this is undefined.
  const thread = findById(threads, sought) ?? asking[0] ?? threads.toSorted((a, b) => lastSaid(b) - lastSaid(a))[0]
  // A choice that still counts wins, then the character of the thread above, then the first on the
  // list. An id that isn't among the speakers falls through to the next step, and with nobody on
  // the list the speaker is undefined, which callers have to handle.
  const speaker =
    findById(speakers, chosen.sought === sought ? chosen.id : '') ??
    findById(speakers, thread?.purseId ?? '') ??
    speakers[0]
  // Presence is judged from where the speaking character stands; only without a speaker does the
  // seat as a whole decide. Changing the speaker can therefore change `isHere`.
  const groups = speaker ? purseStandpoints(table, speaker.id, seat.purseIds) : seatStandpoints(table, seat)
  const isHere = npcPresentForGroups(npc, table, groups)
  // An NPC handed to a player's character offers no services here, whatever entries they have.
  const hasServices = npc.controllerPurseId === null && npcServiceEntries(table, npc.id).length > 0
  // `talks` needs presence and, besides, either an NPC who trades alone or a service on offer.
  // `isHere` alone says only that they can be met.
  return { threads, asking, speakers, speaker, choose, isHere, talks: isHere && (npcTradesAlone(npc) || hasServices) }
}

/** What somebody met on a map has, and the messages with each character. */
export function NpcInteraction({ npc, table }: { npc: Npc; table: CampaignTable }) {
  // Called once here and handed on: a second call in the messages would hold a choice of speaker
  // of its own, and the barter link could then go by another character.
  const talk = useNpcTalk(npc, table)
  const isDm = useSeat().role === 'dm'
  return (
    <>
      <h2 className="heading">{npc.name} · interaction</h2>
      <div className="people-halves">
        <div className="grid content-start gap-3">
          {(isDm || npcGoods(table, npc.id).length > 0) && (
            <section className="grid gap-2">
              <h3 className="subheading">Inventory</h3>
              <NpcGoods npc={npc} table={table} />
            </section>
          )}
          {npc.barterAllowed && talk.isHere && <BarterLink npc={npc} />}
        </div>
        <section className="grid content-start gap-3" aria-labelledby="npc-messages">
          <MessagesHeading />
          <NpcMessages npc={npc} talk={talk} />
        </section>
      </div>
    </>
  )
}

/**
 * The id is encoded because it becomes part of a query string, where a character such as "&" would
 * cut it short.
 */
export function BarterLink({ npc }: { npc: Npc }) {
  return (
    <ArrowLink href={`/features/trading?npc=${encodeURIComponent(npc.id)}`} className="justify-self-start">
      Propose a barter with {npc.name}
    </ArrowLink>
  )
}

/**
 * `talk` comes from the caller's use of the hook, which keeps the choice of speaker above this
 * component.
 */
interface NpcMessagesProps {
  npc: Npc
  talk: ReturnType<typeof useNpcTalk>
}

/** The messages with the character who speaks. */
export function NpcMessages({ npc, talk }: NpcMessagesProps) {
  const seat = useSeat()
  const { threads, asking, speakers, speaker, choose, isHere } = talk
  return (
    <>
      {speakers.length > 1 && (
        <SearchSelect
          label="Speaking character"
          value={speaker?.id ?? ''}
          options={speakers.map((purse) => ({ value: purse.id, label: purse.name }))}
          onChange={choose}
        />
      )}
      {asking.map(({ purseId }) => {
        // False for the one who is speaking already, and undefined for a purse that isn't among
        // the speakers. Neither gets a button, so each button leads to a character that can really
        // be chosen.
        const other = purseId !== speaker?.id && findById(speakers, purseId)
        return (
          other && (
            <Button key={purseId} variant="ghost" className="justify-self-start" onClick={() => choose(purseId)}>
              {other.name} waits for an answer <span className="arrow">→</span>
            </Button>
          )
        )
      })}
      {speaker ? (
        <NpcThread
          npc={npc}
          character={speaker}
          thread={threads.find(({ purseId }) => purseId === speaker.id)}
          isHere={isHere}
          mayAnswer={controlsNpc(npc, seat)}
          // What is being written goes to nobody else, whoever speaks meanwhile.
          onWrite={() => choose(speaker.id)}
        />
      ) : (
        <p className="hint">
          {seat.role === 'dm' ? 'The campaign has no characters yet.' : 'You have no character yet.'}
        </p>
      )}
    </>
  )
}

/** The conversation's reply leads here. */
function MessagesHeading() {
  // The same id stands on the heading below and in the `aria-labelledby` of the section around it;
  // all three have to change together.
  useAddressed('npc-messages')
  return (
    <h3 id="npc-messages" className="subheading scroll-mt-24">
      Conversation
    </h3>
  )
}

/** What somebody can give away. */
export function npcGoods(table: CampaignTable, npcId: string): Holding[] {
  // Lots with nothing left, in custody or reserved are left out. Of three lots with quantities 2,
  // 0 and 5, the last one reserved, just the first is listed. The DM sees the same list, so a
  // reserved lot can't be removed from there either.
  return table.holdings.filter(
    ({ purseId, quantity, custody, reservedFor }) => purseId === npcId && quantity > 0 && !custody && !reservedFor,
  )
}

export function NpcGoods({ npc, table }: { npc: Npc; table: CampaignTable }) {
  // The role adds the remove buttons and the supplies form. Only lots of kind "item" can be
  // removed, so a property deed has no button even for the DM.
  const isDm = useSeat().role === 'dm'
  const { id: npcId } = npc
  // The same filter decides in the interaction whether a player sees the inventory section at all,
  // so the line for an empty list is mostly for the DM there.
  const goods = npcGoods(table, npcId)
  return (
    <>
      {goods.length === 0 && <p className="hint">Nothing yet.</p>}
      <ul className="people-goods">
        {goods.map((holding) => (
          <li key={holding.id}>
            <BarterLotArt holding={holding} />
            <div>
              <p className="font-semibold">
                {holding.quantity} × {holding.name}
              </p>
              <p className="small hint">
                {formatCopper(holding.unitCopper)} each{holding.kind === 'property' && ' · Property deed'}
              </p>
              {holding.notes && <p className="small people-words">{holding.notes}</p>}
            </div>
            {isDm && holding.kind === 'item' && (
              <WorldActionButton
                input={{ kind: 'npc-remove-item', npcId, holdingId: holding.id, before: canonicalJson(holding) }}
              >
                Remove NPC item
              </WorldActionButton>
            )}
          </li>
        ))}
      </ul>
      {isDm && <NpcSupplies npc={npc} table={table} />}
    </>
  )
}

/**
 * One shared object serves as the blank of every NPC's form, so it must not be changed in place;
 * edits go through the draft.
 */
const noItem = { name: '', quantity: 1, copper: 0, notes: '', details: {} as ItemDetails }

/** What the DM puts into an NPC's hands. */
function NpcSupplies({ npc: { id: npcId }, table }: { npc: Npc; table: CampaignTable }) {
  // The NPC's id is part of the form's name, which keeps a half-written lot with the NPC it was
  // meant for.
  const edit = useDraft({
    form: `npc-item/${npcId}`,
    subject: 'NPC inventory lot',
    // Quantity and value are taken from the other side before comparing, so they alone don't make
    // the form differ. A lot of 5 at 20 copper without a name still equals the blank; typing
    // "Rope" makes it differ. After adding, `settle` keeps these two for the next lot and clears
    // the rest, which leaves a form that again counts as untouched.
    blank: () => noItem,
    isSame: (draft, other) => sameParts({ ...draft, quantity: other.quantity, copper: other.copper }, other),
  })
  const { draft: item } = edit
  // All coins as one number of copper; an NPC without a purse counts as having none.
  const total = coinsToCopper(findById(table.purses, npcId)?.coins ?? emptyCoins())
  // Starts from the current total. On submit that total goes along as `before`, and the draft's
  // `copper` is the new amount, not a sum to add: with 300 now and 500 typed, the command carries
  // 300 and 500.
  const funds = useDraft({ form: `npc-funds/${npcId}`, subject: 'NPC funds', stored: { copper: total } })
  return (
    <FoldSection look="line" title="Configure NPC inventory & funds">
      <div className="people-fields">
        <WorldActionForm
          label="Add NPC inventory lot"
          variant="secondary"
          edit={edit}
          submit={() => {
            const { name, quantity, copper, notes, details } = item
            // The details are checked by the rules for items, as this form adds no other kind.
            const fault = itemDetailsError('item', details)
            // The empty string is there for the types alone: `must` needs the message only when
            // there is a fault, and then the fault is the message.
            must(!fault, fault ?? '')
            // The form's `copper` is the value of one piece and is sent as `unitCopper`, so 3
            // pieces at 50 go out as 3 and 50, not 150. The details are spread last, beside the
            // other fields instead of nested.
            const line = { name, quantity, unitCopper: copper, notes, ...details }
            return { kind: 'npc-item', npcId, item: line }
          }}
          onDone={() => edit.settle({ ...item, name: '', notes: '', details: {} })}
        >
          <TextField
            label="Item name"
            hint="Players who meet them see all that they carry, also where they don’t barter."
            required
            maxLength={160}
            {...edit.field('name')}
          />
          <NumberField label="Quantity" min={1} max={100_000} {...edit.field('quantity')} />
          <CoinAmountField label="Value per item (copper)" {...edit.field('copper')} max={maxCopper} />
          <LongTextField
            label="Item notes"
            hint="Players read them, unless the item is unidentified."
            rows={2}
            maxLength={4000}
            {...edit.field('notes')}
          />
          <ItemDetailsFields {...edit.field('details')} itemName={item.name} />
        </WorldActionForm>
        <WorldActionForm
          label="Set NPC funds"
          variant="secondary"
          edit={funds}
          submit={() => ({ kind: 'npc-funds', npcId, before: total, ...funds.draft })}
        >
          <p>Current funds: {formatCopper(total)}</p>
          <CoinAmountField label="Funds (copper)" {...funds.field('copper')} max={maxCopper} />
        </WorldActionForm>
      </div>
    </FoldSection>
  )
}
