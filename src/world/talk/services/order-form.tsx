/*
 * Renders the form for one order at a counter, where each section appears only if the offer or the
 * kind of provider calls for it, with the total at the end. The sections share one set of props,
 * and the choices live in the order's draft rather than in the form itself. The steppers here read
 * that draft and hand back a partial change, from which the next render is drawn. On opening, the
 * form also scrolls itself into view.
 */
import { useEffect, useRef } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { maxServiceUnits, serviceBeneficiaryBounds } from '#model/rules/services/service-offers.ts'
import { Stepper } from '#ui/controls/stepper.tsx'
import { ServiceOfferFlags } from './offer-flags.tsx'
import { Animals, Guests, HeldItem, Rooms } from './order-choices.tsx'
import { isStabling } from './order-draft.ts'
import { Letter } from './order-letter.tsx'
import { Component } from './order-supplies.tsx'
import { LessonFees, Making, OrderTotal } from './order-total.tsx'
import { CoachWay } from './order-way.tsx'
import type { OpenOrder } from './use-services.ts'
import '../../counter/counter.css'
import './services.css'

/** All that the parts of an order's form need. */
export interface OrderFormProps {
  /**
   * Holds the provider, the offer, the draft and the quote, along with the function that changes
   * the draft. The quote is a string instead of terms where there is no price to show.
   */
  order: OpenOrder
  table: CampaignTable
  /**
   * The name as it is put into sentences, not an id.
   */
  npc: string
  payer: Purse
}

/** An order on the counter: what is chosen, and what it comes to. */
export function OrderForm(props: OrderFormProps) {
  const { provider, offer } = props.order
  const { name, review, description, target, components = [] } = offer
  const time = offer.time.kind
  const form = useRef<HTMLElement>(null)
  // On a phone the choices begin under the header, with the replies below them.
  useEffect(() => {
    const { current } = form
    // The height is measured after rendering, so it covers whichever sections this offer shows. In
    // a window 900 pixels high the limit is 600: a form of 650 is aligned at its top, while one of
    // 500 scrolls no further than needed.
    const isLong = (current?.offsetHeight ?? 0) > (window.innerHeight * 2) / 3
    // Runs on opening and when the offer's name changes, but not on each choice, which would make
    // the page jump while somebody fills in the form.
    current?.scrollIntoView({ block: isLong ? 'start' : 'nearest' })
  }, [name])
  return (
    <section ref={form} className="talk-counter talk-order" aria-label={name}>
      <div className="talk-counter-head">
        <h3 className="subheading">
          {name}
          {review === 'dm' && ' · your request'}
        </h3>
        <ServiceOfferFlags offer={offer} />
        {description && <p className="small hint">{description}</p>}
      </div>
      <div className="order-choices">
        {serviceBeneficiaryBounds(provider.kind, offer).max > 0 && <Guests {...props} />}
        {isStabling(provider, offer) && <Animals {...props} />}
        {time === 'coach' && <CoachWay {...props} />}
        {provider.kind === 'courier' && <Letter {...props} />}
        {target && <HeldItem {...props} />}
        {provider.kind === 'inn' && <Rooms {...props} />}
        <Units {...props} />
        {time === 'training' && <LessonFees {...props} />}
        {components.map((component) => (
          <Component key={component.key} component={component} {...props} />
        ))}
        <Making {...props} />
      </div>
      <OrderTotal {...props} />
    </section>
  )
}

/**
 * Keyed by the offer's kind of time; kinds that aren't listed fall back to "How many". The second
 * word completes "Fewer …" and "More …" on the stepper's buttons.
 */
const unitNames: Readonly<Record<string, readonly [heading: string, counted: string]>> = {
  'per-night': ['Nights', 'nights'],
  training: ['Up to', 'training days'],
}

function Units({ order: { provider, offer, draft, change } }: OrderFormProps) {
  const most = maxServiceUnits(offer)
  const { units, meals } = draft
  const time = offer.time.kind
  const [heading, counted] = unitNames[time] ?? ['How many', 'how many']
  // With one unit at most there is nothing to count, but an inn still asks for meals. An inn that
  // allows a single night therefore shows the meals alone.
  if (most <= 1 && provider.kind !== 'inn') return null
  return (
    <div className="order-steps">
      {provider.kind === 'inn' && (
        <fieldset>
          <legend className="caps">Meals a day</legend>
          <Stepper
            value={meals}
            max={3}
            less="Fewer meals a day"
            more="More meals a day"
            onChange={(value) => change({ meals: value })}
          />
        </fieldset>
      )}
      {most > 1 && (
        <fieldset>
          <legend className="caps">{heading}</legend>
          <Stepper
            value={units}
            min={1}
            max={most}
            label={heading}
            less={`Fewer ${counted}`}
            more={`More ${counted}`}
            onChange={(value) => change({ units: value })}
          />
          <p className="small hint">
            {time === 'training'
              ? `training days (1–${most}). Stops at ${units}; you can book more later.`
              : `Up to ${most} per order.`}
          </p>
        </fieldset>
      )}
    </div>
  )
}
