/*
 * Collects what an NPC does for money and turns it into replies for the conversation. Forge
 * profiles and service providers are both reduced to ServiceEntry, which holds the words, the way
 * in, the reason for a lock and whether an earlier order waits. servicesReply then locks, passes
 * on or sums up the list, and entryReply makes the reply for a single entry. An entry leads on
 * either by href, to another screen, or by providerId, which opens the provider within the talk.
 */
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ServiceOrder } from '#model/records/places/service-order.ts'
import type { ServiceProvider } from '#model/records/places/service-provider.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { readBlacksmith } from '#model/records/smithing/blacksmith-state.ts'
import { serviceProviderLabel } from '#model/rules/services/service-labels.ts'
import { approvedOffers, providerHasOffers } from '#model/rules/services/service-offers.ts'
import { serviceUnavailableReason } from '#model/rules/services/unavailable.ts'
import { smithUnavailableReason } from '#model/rules/smithing/smith-unavailable-reason.ts'
import { lessonProgress } from '#model/rules/training/training-counters.ts'
import type { Reply } from '../replies.ts'
import { orderedName } from './order-lines.ts'
import { providerTalk, serviceEntrySummary, serviceOpeningLine } from './provider-talk.ts'

/** One of the things that an NPC does for money, as the conversation offers it. */
interface ServiceEntry {
  /**
   * The prefixes smith: and svc: keep a forge and a provider apart even if their ids are the same.
   */
  key: string
  label: string
  tag: string
  text: string
  /** What the NPC says to it, where the conversation goes on. */
  greeting?: string
  sub: string
  /** The screen that it is had on. */
  href?: string
  /**
   * Set just when there is no href, so that an entry never has both ways in.
   */
  providerId?: string
  /** Something waits here for the character, whatever stands in the way of new orders. */
  isReady: boolean
  /** The shop's name. */
  place: string
  /** Why nothing can be ordered now; empty when it can. */
  locked: string
}

/** Whoever talks was chosen, unless the campaign has nobody yet. */
export const noCharacter = 'There is no character for this yet.'

/** What an NPC does for money. */
export function npcServiceEntries(table: CampaignTable, npcId: string, characterId?: string): ServiceEntry[] {
  // Forges come first, which matters to servicesReply: it takes the reason for a fully locked list
  // from the first entry.
  return [...forgeEntries(table, npcId, characterId), ...providerEntries(table, npcId, characterId)]
}

/** Commissions are put together at the forge itself. */
function forgeEntries(table: CampaignTable, npcId: string, characterId: string | undefined): ServiceEntry[] {
  const { profiles, orders } = readBlacksmith(table.journal.blacksmith)
  return profiles.flatMap((profile): ServiceEntry | [] => {
    const shop = findById(table.shops, profile.shopId)
    // An empty array disappears in flatMap, so profiles of other NPCs and of shops that can't be
    // found leave no entry.
    if (profile.npcId !== npcId || !shop) return []
    // The order has to belong to this character and this shop, because the orders of the whole
    // table are searched here.
    const ready = orders.find(
      ({ purseId, status, terms }) => purseId === characterId && status === 'ready' && terms.shopId === shop.id,
    )
    const closed = characterId ? smithUnavailableReason(table, profile, characterId) : noCharacter
    return {
      key: `smith:${shop.id}`,
      label: 'Blacksmith',
      tag: 'Services · Blacksmith',
      text: 'Do you take commissions?',
      sub: ready
        ? `Your ${ready.terms.design.name} is ready to collect at ${shop.name}.`
        : `Opens ${shop.name}'s commissions.`,
      href: `/shop/${encodeURIComponent(shop.id)}#forge`,
      isReady: ready !== undefined,
      place: shop.name,
      locked: closed,
    }
  })
}

function providerEntries(table: CampaignTable, npcId: string, characterId: string | undefined): ServiceEntry[] {
  // The entry is built like the forge's, but a provider without offers is left out too.
  return readServices(table.journal.services).providers.flatMap((provider): ServiceEntry | [] => {
    const shop = findById(table.shops, provider.shopId)
    const talk = providerTalk[provider.kind]
    if (provider.npcId !== npcId || !shop || !providerHasOffers(provider)) return []
    const href = talk.href?.(provider)
    const orders = characterId ? ordersAt(table, provider.id, characterId) : []
    // A request that waits for the DM counts as well as a finished order. entryNote looks for the
    // same two statuses first, so an entry that is ready has a note about that order.
    const isReady = orders.some(({ status }) => status === 'ready' || status === 'requested')
    // This reason is dropped below when the provider is paused, an order waits and the text starts
    // with "Not taking new orders". That test depends on the wording of serviceUnavailableReason,
    // so a change there must be made here as well, or waiting orders end up behind a lock.
    const reason = characterId ? serviceUnavailableReason(table, provider, characterId) : noCharacter
    const label = serviceProviderLabel(provider)
    return {
      key: `svc:${provider.id}`,
      label,
      tag: `Services · ${label}`,
      text: serviceOpeningLine(provider),
      greeting: talk.greeting ?? 'What can I do for you?',
      sub: entryNote(table, provider, orders),
      ...(href ? { href } : { providerId: provider.id }),
      isReady,
      place: shop.name,
      // What was ordered before is fetched or taken back, even while nothing new is made.
      locked: provider.paused && isReady && reason.startsWith('Not taking new orders') ? '' : reason,
    }
  })
}

/**
 * Orders of every status are returned, in the order they are stored; callers pick the statuses
 * they need.
 */
export function ordersAt(table: CampaignTable, providerId: string, purseId: string): ServiceOrder[] {
  return readServices(table.journal.services).orders.filter(
    (order) => order.providerId === providerId && order.purseId === purseId,
  )
}

/**
 * The most pressing news wins: an order to collect, then a request with the DM, then running
 * lessons, and the provider's general summary when there is none of these.
 */
function entryNote(table: CampaignTable, provider: ServiceProvider, orders: readonly ServiceOrder[]): string {
  const ready = orders.find(({ status }) => status === 'ready')
  if (ready) return `Your ${orderedName(ready)} is ready to collect.`
  const requested = orders.find(({ status }) => status === 'requested')
  if (requested) return `Your request for ${requested.terms.offer.name} is waiting for the DM.`
  const lessons = orders.flatMap((order) => {
    // Orders without lessons yield an empty object here and are skipped by the next line, as are
    // lessons that aren't active.
    const { topic, maxDays } = order.terms.lessons ?? {}
    if (!topic || !maxDays || order.status !== 'active') return []
    // Approved days are rounded to two decimals: 2.3333 becomes 233.33, then 233, and is shown as
    // 2.33 before the slash and the total.
    return `${topic} ${Math.round(lessonProgress(table, order).approved * 100) / 100}/${countOf(maxDays, 'day')}`
  })
  return lessons.length > 0
    ? `Your lessons: ${lessons.join(', ')}.`
    : serviceEntrySummary(provider, approvedOffers(provider))
}

/** What a character can say to have one of the services. */
export function entryReply(entry: ServiceEntry, tag = entry.tag): Reply {
  // The caller may pass its own tag; it then appears both on the reply and in what is said.
  const { text, greeting, sub, href, providerId, isReady, locked } = entry
  const words = href ? `${tag} ↗` : tag
  // An open entry has its note, a locked one its reason, and a locked one with something waiting
  // has both, so the player still learns of the order. An entry with an href gets no act, since
  // the link does the work.
  return {
    tag: words,
    text,
    ...((!locked || isReady) && { note: sub }),
    ...(locked && { disabled: locked }),
    ...(href && { href }),
    ...(providerId && {
      act: { do: 'open-provider', providerId, said: { tag: words, text }, ...(greeting && { answer: greeting }) },
    }),
  }
}

/** The conversation's way to all that somebody does for money. */
export function servicesReply(entries: readonly ServiceEntry[], npc: string): Reply {
  // No entry gives a locked reply, one entry skips the list and is offered directly, and more lead
  // to the list as a step of its own.
  const [first, ...others] = entries
  const text = 'Do you offer any services?'
  if (!first) return { tag: 'Services', text, disabled: `${npc} offers no services.` }
  if (others.length === 0) return entryReply(first)
  // The Set names a label once, so two smiths and a temple make two labels while the note still
  // counts three services. The reply locks when every entry is locked; one open entry is enough to
  // keep the list within reach.
  return {
    tag: `Services · ${[...new Set(entries.map(({ label }) => label))].join(', ')}`,
    text,
    note: `${countOf(entries.length, 'service')} here. Pick one in the next step.`,
    ...(entries.every(({ locked }) => locked) && { disabled: first.locked }),
    act: { do: 'list-services', said: { tag: 'Services', text }, answer: "Here's what I can do for you." },
  }
}
