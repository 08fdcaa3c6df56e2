/*
 * Runs the part of a conversation in which an NPC's services are chosen, ordered, hired or heard.
 * One standing says where the character is; provider, offer, request and quote are derived from it
 * and the table on each render, and the replies follow from those. A chosen reply comes back to
 * act, which either moves the standing or sends a command. Ids of commands touched here are
 * collected, so that the reports can include them.
 */
import { useMemo, useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { findById } from '#model/base/index-of-id.ts'
import { attempt } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import type { ServiceOffer } from '#model/records/places/service-offer.ts'
import type { ServiceProvider } from '#model/records/places/service-provider.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { gatherLikeLots } from '#model/rules/items/like-lots.ts'
import { quoteServiceOrder } from '#model/rules/services/quote-service-order.ts'
import { quoteRumourPurchase } from '#model/rules/services/rumours.ts'
import { approvedOffers } from '#model/rules/services/service-offers.ts'
import { stayingAt } from '#model/rules/services/stays.ts'
import { type Draft, useDraft } from '#shell/drafts/use-draft.ts'
import type { CommandForm } from '#shell/use-command-form.ts'
import type { Reply } from '../replies.ts'
import { confirmReply, type OrderQuote } from './confirm-reply.ts'
import { entryReply, npcServiceEntries, servicesReply } from './entries.ts'
import { type HireDraft, hireReplies, roleReplies } from './hire.ts'
import { newOrderDraft, type OrderDraft, orderRequest, withoutStaying } from './order-draft.ts'
import { serviceReports } from './order-lines.ts'
import { providerReplies, rumourReplies, rumoursReply } from './provider-replies.ts'
import type { ServiceAct } from './service-act.ts'
import { useHire } from './use-hire.ts'

interface ServicesProps {
  table: CampaignTable
  npc: Npc
  character: Purse | undefined
  form: CommandForm
  /** Tells in the conversation, from here on, what comes of an order. */
  report: (id: string) => void
}

/** Where the character stands: before a provider, with an order in hand or an ear open. */
interface Standing {
  providerId: string
  /**
   * Only the key of the offer is kept. The offer itself is looked up among the approved ones on
   * each render, so an order whose offer is gone from there is no longer open.
   */
  order?: { offerKey: string; draft: OrderDraft }
  hearsRumours?: true
  hire?: HireDraft
}

/** An order in hand, for its form. */
export interface OpenOrder {
  provider: ServiceProvider
  offer: ServiceOffer
  draft: OrderDraft
  /** Who has a place for tonight already, where one is paid by the night. */
  staying: ReadonlySet<string>
  /**
   * A string in place of a quote means that the order can't be placed: act sends nothing then.
   */
  quote: OrderQuote
  change: (changes: Partial<OrderDraft>) => void
  /** The part of the draft that the device keeps. */
  letter: Draft<LetterDraft>
}

type LetterDraft = Pick<OrderDraft, 'recipientId' | 'letterText'>

/** What an NPC does for money: how it is asked for, ordered and told. */
export function useServices({ table, npc, character, form, report }: ServicesProps) {
  const [standing, stand] = useState<Standing>()
  /** What was ordered, fetched or heard here stays in the conversation. */
  const [mine, setMine] = useState<readonly string[]>([])
  const payerId = character?.id
  const entries = npcServiceEntries(table, npc.id, payerId)
  // Looked up afresh on each render. If the provider is gone from the table, the replies fall back
  // to the list of entries.
  const provider = findById(readServices(table.journal.services).providers, standing?.providerId ?? '')
  const order = useOpenOrder(table, provider, payerId, standing, stand)
  // The request is part of the key, so a changed order has a different key. The rumour key below
  // names no rumour; that id is appended when one is bought.
  const orderId = useCommandId(canonicalJson([provider?.id, order?.offer.key, payerId, order?.request]))
  const rumourId = useCommandId(canonicalJson([provider?.id, payerId]))

  // Without a payer only the provider is set, so the list of services shows instead of an order.
  const beginOrder = (of: ServiceProvider, offer: ServiceOffer, routeKey?: string): Standing => ({
    providerId: of.id,
    ...(payerId && { order: { offerKey: offer.key, draft: newOrderDraft(table, of, offer, payerId, routeKey) } }),
  })

  const open = (providerId: string) => {
    const next = findById(readServices(table.journal.services).providers, providerId)
    // No others means exactly one approved offer: an inn with one starts the order at once, an inn
    // with two shows its list.
    const [offer, ...others] = next ? approvedOffers(next) : []
    // Whoever comes to an inn wants a room.
    stand(next?.kind === 'inn' && offer && others.length === 0 ? beginOrder(next, offer) : { providerId })
  }

  // A known id returns the same array, so React sees no change and nothing is listed twice.
  const remember = (id: string) => setMine((ids) => (ids.includes(id) ? ids : [...ids, id]))
  const told = (id: string) => {
    remember(id)
    report(id)
  }
  const hiring = useHire({
    table,
    npc: npc.name,
    provider,
    payerId,
    draft: standing?.hire,
    // The standing is built anew from the provider alone, which drops an order or rumours in hand,
    // and the old hire too when none is given. If the services were left meanwhile, it stays
    // undefined, so a late answer doesn't lead back in.
    hold: (hire) => stand((at) => at && { providerId: at.providerId, ...(hire && { hire }) }),
    form,
    told,
  })

  const act = async (choice: ServiceAct): Promise<void> => {
    switch (choice.do) {
      case 'open-provider':
        return open(choice.providerId)
      case 'choose-offer': {
        const offer = provider && approvedOffers(provider).find(({ key }) => key === choice.offerKey)
        return offer && stand(beginOrder(provider, offer, choice.routeKey))
      }
      case 'hear-rumours':
        return stand((at) => at && { ...at, hearsRumours: true })
      case 'step-back':
        // Goes back one level at a time. With an order in hand and rumours being heard, the first
        // step only ends the rumours and the order is there again; the second drops the order and
        // leaves the provider.
        return stand((at) => {
          if (!at?.hearsRumours) return at && { providerId: at.providerId }
          const { hearsRumours: _, ...before } = at
          return before
        })
      case 'order': {
        if (!order || !payerId || typeof order.quote === 'string') return undefined
        const { offer, request, quote, letter } = order
        const { commandId: id, renew } = orderId
        // Taken from this render before the wait, so the command and the standing afterwards name
        // the same provider, whatever changes while it is sent.
        const placed = { providerId: order.provider.id, offerKey: offer.key, purseId: payerId, request }
        await form.send(
          () => ({ kind: 'service-order', id, ...placed, before: quote.before }),
          () => {
            renew()
            told(id)
            letter.discard()
            stand({ providerId: placed.providerId })
          },
        )
        return undefined
      }
      case 'collect':
      case 'withdraw': {
        const { order: before } = choice
        const isFetched = choice.do === 'collect'
        // Remembered before sending, so the order is among the ids kept here whatever comes of the
        // command. Only a collected order is also reported in the conversation; a withdrawn one is
        // not.
        remember(before.id)
        const kind = isFetched ? 'service-claim' : 'service-cancel'
        await form.send(
          () => ({ kind, orderId: before.id, before }),
          () => isFetched && told(before.id),
        )
        return undefined
      }
      case 'choose-role':
        return hiring.choose(choice.roleKey)
      case 'hire':
        return hiring.propose()
      case 'buy-rumour': {
        if (!provider || !payerId) return undefined
        // The rumour's id sets apart purchases that share one command id. The whole is cut at 150
        // characters: a command id of 36 and the dash would leave 113 for the rumour.
        const id = `${rumourId.commandId}-${choice.rumourId}`.slice(0, 150)
        const bought = { providerId: provider.id, rumourId: choice.rumourId, purseId: payerId }
        await form.send(
          () => {
            // Quoted inside the builder, so a quote that throws does so where form.send runs it,
            // not in act before the send.
            const { before } = quoteRumourPurchase(table, provider.id, choice.rumourId, payerId)
            return { kind: 'service-rumour', id, ...bought, before }
          },
          () => {
            rumourId.renew()
            told(id)
          },
        )
        return undefined
      }
      default:
        // Leaving the services ends here, as does every act not named above. Without a standing
        // there is no provider, and the entries are offered again.
        return stand(undefined)
    }
  }

  return {
    /** How the conversation leads here. */
    reply: servicesReply(entries, npc.name),
    replies: repliesOf(),
    /** On the counter, unless something else is listened to. */
    order: standing?.hearsRumours ? undefined : order,
    hire: hiring.open,
    act,
    reports: character ? serviceReports(table, npc, character, mine) : [],
  }

  // The order of the checks matters: rumours come before hire and order, so listening covers
  // whatever is in hand without dropping it.
  function repliesOf(): Reply[] {
    if (!provider) {
      return [
        ...entries.map((entry) => entryReply(entry, `${entry.tag} · ${entry.place}`)),
        {
          text: 'Never mind.',
          note: 'Back to the conversation.',
          act: { do: 'leave-services', said: { text: 'Never mind.' } },
        },
      ]
    }
    const customer = { table, provider, npc: npc.name, payerId }
    if (standing?.hearsRumours) return rumourReplies(customer)
    if (provider.kind === 'hire') return hiring.open ? hireReplies(hiring.open) : roleReplies(customer, hiring.isDm)
    if (!order) return providerReplies(customer)
    // With a single offer the list would hold nothing else to choose, so "Never mind." leaves the
    // services instead of stepping back to it.
    const isOnlyRooms = provider.kind === 'inn' && approvedOffers(provider).length === 1
    const { offer, draft, quote } = order
    return [
      confirmReply({ provider, offer, npc: npc.name, units: draft.units, quote }),
      ...rumoursReply(customer),
      isOnlyRooms
        ? { text: 'Never mind.', note: 'Back to the conversation.', act: { do: 'leave-services' } }
        : { text: 'Never mind.', note: 'Back to the list of services.', act: { do: 'step-back' } },
    ]
  }
}

/**
 * Works in a chain: the kept draft is adjusted to a shown draft, that gives a request, and the
 * request gives a quote. Each link is memoised on the one before, so an unchanged standing and
 * table don't cause a new quote.
 */
function useOpenOrder(
  table: CampaignTable,
  provider: ServiceProvider | undefined,
  payerId: string | undefined,
  standing: Standing | undefined,
  stand: (next: Standing) => void,
) {
  const { offerKey, draft: kept } = standing?.order ?? {}
  const offer = provider && approvedOffers(provider).find(({ key }) => key === offerKey)
  // The empty set is memoised as well. A new one on each render would count as a change and
  // recompute draft, request and quote every time.
  const staying = useMemo(
    () => (provider && offer?.time.kind === 'per-night' ? stayingAt(table, provider) : new Set<string>()),
    [table, provider, offer],
  )
  const isLetter = provider?.kind === 'courier' && offer !== undefined && payerId !== undefined
  // Hooks can't be called conditionally, so this one runs for every provider, and only a courier's
  // order with a payer gets a form name.
  const letter = useDraft<LetterDraft>({
    form: isLetter ? `letter/${payerId}` : undefined,
    subject: 'letter',
    blank: () => ({ recipientId: kept?.recipientId ?? '', letterText: kept?.letterText ?? '' }),
    // Only the text is compared; a different recipient alone doesn't make two letters differ.
    isSame: (a, b) => a.letterText === b.letterText,
    textOf: ({ letterText }) => letterText,
  })
  const { draft: written } = letter
  // The written letter is spread last, so its recipient and text win over those in the standing.
  // Changes to these two belong in letter, not in change.
  const draft = useMemo(
    () => kept && { ...withoutStaying(kept, staying), ...(isLetter && written) },
    [kept, staying, isLetter, written],
  )
  const request = useMemo(
    () => (provider && offer && draft ? orderRequest(table, provider, offer, draft) : undefined),
    [table, provider, offer, draft],
  )
  const quote = useMemo(
    () =>
      provider && offer && payerId && request
        ? attempt(() =>
            quoteServiceOrder(gatherLikeLots(table, request.contributions), provider.id, offer.key, payerId, request),
          )
        : undefined,
    [table, provider, offer, payerId, request],
  )
  // A missing payer has no check of its own: it leaves the quote undefined, which ends here too. A
  // refused quote passes, so the form stays open with the reason.
  if (!provider || !offer || !draft || !request || quote === undefined) return undefined
  const change = (changes: Partial<OrderDraft>) => {
    const next = { ...draft, ...changes }
    // Worked out anew on each change, over any againIds passed in. With a and b staying,
    // beneficiaries a and c and animal b give a and b; c has no place yet and is left out.
    const againIds = [...next.beneficiaryIds, ...next.animalIds].filter((id) => staying.has(id))
    stand({ providerId: provider.id, order: { offerKey: offer.key, draft: { ...next, againIds } } })
  }
  return { provider, offer, draft, staying, request, quote, change, letter }
}
