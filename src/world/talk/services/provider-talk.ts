/*
 * Holds what is said at the counter for each kind of provider: the character's opening, a summary
 * of what is on offer, and for some kinds a greeting, an answer or a link to another screen. The
 * table is keyed by kind and typed as complete, so a new kind doesn't compile until it has an
 * entry. The two functions at the end look up the provider's kind and pass their arguments on. The
 * texts are computed from the provider and its offers on each call, and nothing is stored.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import { periodText, countOf } from '#model/base/text.ts'
import type { ServiceProviderKind } from '#model/records/places/service-kinds.ts'
import type { ServiceOffer } from '#model/records/places/service-offer.ts'
import type { ServiceProvider } from '#model/records/places/service-provider.ts'
import { wageLabel } from '#model/rules/services/service-labels.ts'

/**
 * Openings and summaries are required; the rest may be missing, so readers need a fallback, as
 * offerReply has for a missing reply.
 */
interface ProviderTalk {
  /** What a character asks somebody who offers it. */
  opening: (provider: ServiceProvider) => string
  /** In a line, for whoever chooses among several services. */
  summary: (provider: ServiceProvider, offers: readonly ServiceOffer[]) => string
  greeting?: string
  /** Said once something is asked for. */
  reply?: string
  /** The screen that the service is had on, in place of the conversation. */
  href?: (provider: ServiceProvider) => string
}

/**
 * Keys are in lower case because the specialty is lowered before the lookup.
 */
const workshopOpenings: Readonly<Record<string, string>> = {
  scribe: 'Can you scribe a scroll for me?',
  alchemist: 'Can you brew something for me?',
}

/**
 * A review threshold of 0 copper counts too, since it is compared with undefined and not tested
 * for truth. Otherwise one offer marked for the DM is enough to add the second sentence.
 */
function offerCount({ reviewAboveCopper }: ServiceProvider, offers: readonly ServiceOffer[]): string {
  const isReviewed = reviewAboveCopper !== undefined || offers.some(({ review }) => review === 'dm')
  return `${countOf(offers.length, 'offer')}.${isReviewed ? " Some need the DM's approval." : ''}`
}

const priced = ({ name, priceCopper }: ServiceOffer) => `${name} ${formatCopper(priceCopper)}`

/** What is said at the counter of each kind of provider. */
export const providerTalk: Readonly<Record<ServiceProviderKind, ProviderTalk>> = {
  temple: {
    opening: () => "I need a priest's help.",
    summary: offerCount,
    greeting: 'Say what ails you, and who. The faithful ask an offering for each blessing.',
    reply: 'Who is it for, and what do you bring?',
  },
  inn: {
    opening: () => 'We need rooms, and a meal.',
    summary: offerCount,
    greeting: "Rooms upstairs, food on the fire. What'll it be?",
    reply: 'How many of you, and for how long?',
  },
  workshop: {
    // "Scribe" and "scribe" find the same line. A workshop with no specialty, or one that isn't
    // listed, gets the general question.
    opening: ({ specialty = '' }) => workshopOpenings[specialty.toLowerCase()] ?? 'Can you make something for me?',
    summary: offerCount,
    greeting: 'Tell me what you need made. Good work takes time.',
  },
  trainer: {
    opening: () => 'Can you teach me?',
    summary: (_, offers) => `${countOf(offers.length, 'subject')}. Agree terms, then pay per approved session.`,
    greeting: 'Pick your subject. You pay for each day you actually sit with me, not before.',
    reply: "Here's how the lessons would go.",
  },
  sage: {
    opening: () => 'What is this thing?',
    // Lists each offer with its price. The trailing trim removes the space that is left when no
    // offer waits for the DM.
    summary: (_, offers) => {
      const answered = offers.some(({ review }) => review === 'dm') ? 'Charged when the DM answers.' : ''
      return `${offers.map(priced).join(' · ')}. ${answered}`.trim()
    },
    greeting: 'Show me. And keep your fingers off the pearl.',
  },
  courier: {
    opening: () => 'I need a letter delivered.',
    summary: ({ destinations = [] }, offers) => {
      // The name is made plural by adding an s, so an offer called "Letter" at 2 copper reads
      // "Letters 2 cp a mile".
      const rates = offers.map(({ name, priceCopper }) => `${name}s ${formatCopper(priceCopper)} a mile`)
      return `${rates.join(' · ')}, to ${countOf(destinations.length, 'place')}. Delivered over approved downtime.`
    },
    greeting: 'Post goes out at noon. To whom?',
    reply: "Seal it here. I'll not read it. Probably.",
  },
  stable: {
    opening: () => 'Can you stable our animals, or take us somewhere?',
    summary: ({ routes = [] }, offers) => {
      // The first offer timed per night gives the stabling price; further ones aren't mentioned.
      const stall = offers.find(({ time }) => time.kind === 'per-night')
      // A coach takes both a route and an offer with coach time. Routes alone have no price, and
      // an offer alone leads nowhere.
      const hasCoach = routes.length > 0 && offers.some(({ time }) => time.kind === 'coach')
      const parts = [
        ...(stall ? [`Stabling ${formatCopper(stall.priceCopper)} a night each`] : []),
        ...(hasCoach ? [`coach to ${countOf(routes.length, 'place')} (the DM approves departure)`] : []),
      ]
      return `${parts.join(' · ')}.`
    },
  },
  fence: {
    opening: () => 'What will you give me for these?',
    summary: () => "Opens the Sell tab. The fence's buy rate applies; selling is the shop's usual sale.",
    // Selling happens in the shop itself, so the id has to be encoded to stay one part of the
    // path.
    href: ({ shopId }) => `/shop/${encodeURIComponent(shopId)}#sell`,
  },
  bank: {
    opening: () => "I'd like to borrow some coin.",
    summary: ({ name, link }) => {
      const request = `Opens a loan request naming ${name}. The DM decides it`
      // Without loan terms the summary stops at the request, since there is no rate to quote.
      if (!link?.loan) return `${request}.`
      const { rateBps, compound, periodDays, maxCopper } = link.loan
      // The rate is in basis points, hundredths of a percent: 250 becomes 2.5%. A maximum of 0
      // leaves out the "up to" part, so it doesn't read as a bank that lends nothing.
      const rate = `${rateBps / 100}% ${compound ? 'compound' : 'simple'} per ${periodText(periodDays)}`
      return `${request}; this bank lends at ${rate}${maxCopper > 0 ? `, up to ${formatCopper(maxCopper)}` : ''}.`
    },
    // The query names the bank for the loan screen, and the fragment points at its application
    // form.
    href: ({ id }) => `/features/bank?bank=${encodeURIComponent(id)}#apply-loan`,
  },
  hire: {
    opening: () => 'Do you have work for hire? I need hands.',
    summary: ({ link }) => {
      // A provider without roles yields an empty list, and trim then removes the space after the
      // first sentence.
      const roles = (link?.roles ?? []).map((role) => `${role.name} ${wageLabel(role)}`)
      return `Proposes a staff contract for one of the party's properties. ${roles.join(' · ')}`.trim()
    },
    greeting: 'Steady hands, fair wages. Where would they work?',
  },
}

export function serviceOpeningLine(provider: ServiceProvider): string {
  return providerTalk[provider.kind].opening(provider)
}

/** Only what the DM approved counts. */
export function serviceEntrySummary(provider: ServiceProvider, offers: readonly ServiceOffer[]): string {
  // Offers are described as they are handed in, without filtering, so the caller has to leave out
  // the ones that weren't approved.
  return providerTalk[provider.kind].summary(provider, offers)
}
