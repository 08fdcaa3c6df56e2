/*
 * Turns a quoted order into the one reply that places it. confirmReply reads the quote, which is
 * either terms or a refusing sentence, and takes price, review and work days from it. confirmWords
 * then picks the wording by a chain of early returns, in which the first match wins. The result is
 * joined with the order act, or locked with the refusal while its words stay in view.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { ServiceOffer } from '#model/records/places/service-offer.ts'
import type { ServiceOrderTerms } from '#model/records/places/service-order-terms.ts'
import type { ServiceProvider } from '#model/records/places/service-provider.ts'
import type { Reply } from '../replies.ts'
import type { Words } from '../words.tsx'
import { isStabling } from './order-draft.ts'

/** What an order comes to, or the sentence that refuses it. */
export type OrderQuote = { terms: ServiceOrderTerms; before: string } | string

interface Ordered {
  provider: ServiceProvider
  offer: ServiceOffer
  npc: string
  units: number
  /**
   * A string here is the refusal itself and is shown to the player word for word as the reason for
   * the lock.
   */
  quote: OrderQuote
}

const once = "One payment, one receipt. Retrying after a dropped connection can't charge twice."

/** The words that send the order, with its price. */
export function confirmReply(ordered: Ordered): Reply {
  const { quote } = ordered
  const terms = typeof quote === 'string' ? undefined : quote.terms
  const price = terms ? formatCopper(terms.priceCopper) : '…'
  // The quoted terms decide whether the DM is asked; the offer's own setting stands in when the
  // quote was refused and there are no terms.
  const isReviewed = (terms ?? ordered.offer).review === 'dm'
  // Training and coach bring their own said words. The other cases take the default, such as "Pay"
  // with the price, or "Ask · DM review" when the DM decides.
  const {
    tag,
    text,
    note,
    said = isReviewed ? 'Ask · DM review' : `Pay ${price}`,
  } = confirmWords(ordered, {
    price,
    isReviewed,
    days: terms?.workDays,
  })
  // A refused quote replaces the note with the reason. The act stays on the reply, and it is the
  // disabled field that keeps ReplyList from sending it.
  return {
    tag,
    text,
    isNext: true,
    ...(typeof quote === 'string' ? { disabled: quote } : { note }),
    act: { do: 'order', said: { text, tag: said } },
  }
}

interface Confirmation {
  tag: Words
  text: string
  note: string
  /** Stands before the words once they are said. */
  said?: string
}

/**
 * Provider kinds that aren't listed fall back to the NPC's name: a temple gives "Ask the priest",
 * an unlisted kind with Mira gives "Ask Mira".
 */
const askedPerson: Readonly<Record<string, string>> = { temple: 'priest', sage: 'sage' }

function confirmWords(
  { provider, offer, npc, units }: Ordered,
  { price, isReviewed, days }: { price: string; isReviewed: boolean; days: number | undefined },
): Confirmation {
  const time = offer.time.kind
  const paid = { strong: price }
  // Training and coach stand before the review check, so they keep their own words even when the
  // DM reviews them. Training then just adds "DM review" to its tag.
  if (time === 'training') {
    return {
      tag: `Agree terms · nothing charged now${isReviewed ? ' · DM review' : ''}`,
      text: 'Agreed.',
      note: 'Adds the lessons to Time & downtime. Log sessions there after the DM approves downtime.',
      said: 'Agree terms',
    }
  }
  if (time === 'coach') {
    return {
      tag: ['Request the journey · charged on departure · ', paid],
      text: 'Book us seats.',
      note: "Appears in the DM's Review Inbox as a journey request with a coach fare line.",
      said: 'Request the journey',
    }
  }
  const isForAnimals = isStabling(provider, offer)
  // Comes before the remaining kinds of time, so a reviewed delivery or stay is worded as a
  // request and not as a payment. Stabling is tested before the target when the text is picked.
  if (isReviewed) {
    const person = askedPerson[provider.kind]
    return {
      tag: [
        `Ask ${person ? `the ${person}` : npc} · DM review · charged on ${offer.target ? 'answer' : 'approval'} · `,
        paid,
      ],
      text: isForAnimals ? "Here's the coin." : offer.target ? 'This one.' : 'Please. Here is what we bring.',
      note: offer.target
        ? 'The item stays with you while the DM answers. Nothing is charged now.'
        : "Sends the request to the DM's Review Inbox. Nothing is charged now.",
    }
  }
  // Without terms there are no work days, and the tag shows "… downtime days" in place of a count.
  if (time === 'delivery') {
    return {
      tag: ['Pay ', paid, ` · arrives after ${days === undefined ? '… downtime days' : countOf(days, 'downtime day')}`],
      text: 'Send it.',
      note: 'One payment. The letter travels only with DM-approved downtime.',
    }
  }
  if (time === 'downtime-days') {
    return {
      tag: [
        'Commission · pay ',
        paid,
        ` · ready after ${days === undefined ? '… downtime days' : countOf(days, 'downtime day')}`,
      ],
      text: "Let's do it.",
      note: once,
    }
  }
  if (time === 'per-night') {
    return {
      tag: ['Book · pay ', paid, ` · ${countOf(units, 'night')}`],
      text: isForAnimals ? "Here's the coin." : "We'll take it.",
      note: "Records the stay. A long rest is still the DM's call.",
    }
  }
  return { tag: ['Pay ', paid, ' · recorded at once'], text: "Here's the offering.", note: once }
}
