/*
 * Draws the two sides of an offer, what the character gives and what they ask for, with goods to
 * tap and coins to type. It keeps no offer itself: the draft comes from the parent, and a change
 * in either column goes back through `onChange` as a new draft with the other side untouched. The
 * column merges like lots, then reconciles what was picked with what is still held, so goods that
 * have gone stay visible until they are taken out. The quote adds the fairness scale and remarks
 * on goods when there is one.
 */
import { useEffect, useRef, useState } from 'react'
import { copperToCoins } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { joinLikeLots } from '#model/rules/items/like-lots.ts'
import { lotNames } from '#model/rules/items/lot-names.ts'
import type { PlayerBarterQuote } from '#model/rules/npcs/barter/quote-npc-barter.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { CoinInput } from '#ui/money/money-input.tsx'
import { CoinStack } from '#ui/money/coin-stack.tsx'
import { LotTile } from '../counter/lot-tile.tsx'
import { emptyTray, goneFromTray, lay, type Tray } from '../counter/tray.ts'
import { FairnessScale } from './fairness-scale.tsx'

export interface OfferDraft {
  give: Tray
  ask: Tray
}

/**
 * Both sides hold the same `emptyTray` object, so writing into a tray in place would show on both;
 * replace the tray instead.
 */
export const emptyOffer: OfferDraft = { give: emptyTray, ask: emptyTray }

interface OfferCounterProps {
  npc: string
  draft: OfferDraft
  onChange: (draft: OfferDraft) => void
  lots: { give: readonly Holding[]; ask: readonly Holding[] }
  /** What the character carries. */
  carried: number
  /**
   * Undefined while no quote is ready; the scale and the remarks on goods are then left out, but
   * the offer can still be edited.
   */
  quote: PlayerBarterQuote | undefined
}

/** The counter between a character and an NPC, with what lies on it. */
export function OfferCounter({ npc, draft, onChange, lots, carried, quote }: OfferCounterProps) {
  const { unwanted = [], unreferenced = [] } = quote ?? {}
  const counter = useRef<HTMLDivElement>(null)
  // The replies below stay where they are when it opens, so on a phone it would be above all that is seen.
  useEffect(() => {
    // Scrolls once, on mount, and only when the top edge lies above the viewport: a top of -200 is
    // brought into view, one of 40 is left where it is.
    const part = counter.current
    if (part && part.getBoundingClientRect().top < 0) part.scrollIntoView({ block: 'start' })
  }, [])
  return (
    <div ref={counter} className="talk-counter">
      <div className="talk-counter-head">
        <h3 className="subheading">Your offer</h3>
        {quote && <FairnessScale quote={quote} npc={npc} />}
      </div>
      <OfferColumn
        title="You give"
        lots={lots.give}
        tray={draft.give}
        onChange={(give) => onChange({ ...draft, give })}
        coins={`Your coins (copper) · you carry ${formatCopper(carried)}`}
        coinsName="Coins you give (copper)"
      />
      <OfferColumn
        title={`You ask ${npc} for`}
        lots={lots.ask}
        tray={draft.ask}
        onChange={(ask) => onChange({ ...draft, ask })}
        coins={`Coins from ${npc} (copper)`}
        coinsName="Coins you ask for (copper)"
      />
      {(unwanted.length > 0 || unreferenced.length > 0) && (
        <p className="small talk-wide">
          {unwanted.length > 0 && `${npc} shows no interest in ${unwanted.join(', ')}. `}
          {unreferenced.length > 0 && `${unreferenced.join(', ')}: no reference price, so the DM values it.`}
        </p>
      )}
      <p className="small hint talk-wide">
        Tap goods to add or remove them. {npc}’s purse stays private. For search and categories, use{' '}
        <TextLink href="/features/trading">Trading & Barter</TextLink>.
      </p>
    </div>
  )
}

interface OfferColumnProps {
  title: string
  lots: readonly Holding[]
  tray: Tray
  onChange: (tray: Tray) => void
  /**
   * The visible label, which may include the carried amount. `coinsName` is the shorter name given
   * to the input for assistive technology.
   */
  coins: string
  coinsName: string
}

/**
 * Limits the held lots, not the tiles: with 2 gone lots and 20 held ones, 14 tiles show at first.
 */
const firstShown = 12

function OfferColumn({ title, lots: held, tray, onChange, coins, coinsName }: OfferColumnProps) {
  const [isWhole, setWhole] = useState(false)
  const { picked, copper } = tray
  // Names, tiles and the “Show all” count work on these joined lots, not on the raw list.
  const lots = joinLikeLots(held, (id) => picked.has(id))
  const nameOf = lotNames(lots)
  // Picked lots that need a count field. The picked count matters as well as the held one: with 4
  // picked and 1 left, the larger is 4, so the field stays and the count can be lowered. Gone lots
  // are not in `lots` and get no field.
  const several = lots.filter(
    ({ id, quantity }) => picked.has(id) && Math.max(quantity, picked.get(id)?.count ?? 0) > 1,
  )
  const gone = goneFromTray(tray, lots)
  // Gone lots come first and are never cut off by the limit, since pressing their tile is the way
  // to take them out.
  const shown = [...gone, ...(isWhole ? lots : lots.slice(0, firstShown))]
  return (
    <section aria-label={title} className="talk-column">
      <h4 className="caps">{title}</h4>
      <div className="counter-lots">
        {shown.map((held) => {
          // What lies there is as it was laid there.
          const lot = picked.get(held.id)?.lot ?? held
          const { id, unitCopper, valueSource } = lot
          // Comes from what is held now, while name and price come from the lot as it was laid: 4
          // torches picked with 3 left reads “3 held”.
          const { quantity } = held
          const isPicked = picked.has(id)
          const many = quantity > 1 ? ` · ${quantity} held` : ''
          // A value set by a player is no reference price, so the name gets a question mark.
          const isUnsure = valueSource === 'player'
          return (
            <LotTile
              key={id}
              lot={lot}
              name={nameOf(lot) + (isUnsure ? ' ?' : '')}
              isPicked={isPicked}
              detail={gone.includes(held) ? 'Gone' : formatCopper(unitCopper) + many}
              {...(isUnsure && { title: 'No reference price' })}
              onPress={() => onChange(lay(tray, held, isPicked ? 0 : 1))}
            />
          )
        })}
      </div>
      {lots.length === 0 && <p className="hint">Nothing to offer here.</p>}
      {lots.length > firstShown && (
        <TextButton onClick={() => setWhole(!isWhole)}>{isWhole ? 'Show fewer' : `Show all ${lots.length}`}</TextButton>
      )}
      <label className="talk-entry">
        <span>{coins}</span>
        <CoinInput aria-label={coinsName} value={copper} onChange={(value) => onChange({ ...tray, copper: value })} />
        {copper > 0 ? <CoinStack coins={copperToCoins(copper)} /> : <span className="hint">0 cp</span>}
      </label>
      {several.length > 0 && (
        <div className="talk-counts">
          {several.map((lot) => (
            <label key={lot.id}>
              <span>{nameOf(lot)} quantity</span>
              <NumberInput
                min={1}
                max={lot.quantity}
                value={picked.get(lot.id)?.count ?? 1}
                onChange={(value) => onChange(lay(tray, lot, value))}
              />
            </label>
          ))}
        </div>
      )}
    </section>
  )
}
