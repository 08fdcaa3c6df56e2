/*
 * Lets the DM choose which optional costs a journey carries, who pays and which animals count as
 * mounts, and shows what the prepared days would cost. Choices go up through change as a whole new
 * costs object; nothing is stored here. The amounts in the slip come from the downtime receipt,
 * while the hints beside the switches are worked out from the present settings and head counts.
 * Once the journey is active the choices turn into plain text.
 */
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { aroundNames, countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { DowntimeQuote } from '#model/records/finance/downtime-quote.ts'
import type { DowntimeReceipt } from '#model/records/finance/downtime-receipt.ts'
import type { JourneyCostLine } from '#model/records/party/journey-quote.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { travelSettings } from '#model/records/party/travel-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { estateMovements } from '#model/rules/finance/pending-downtime.ts'
import { isPlayerCharacter } from '#model/rules/party/character-placement.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { defaultPartyFundId } from '#model/rules/party/party-funds.ts'
import { journeyGroupId, journeysOf } from '#model/rules/travel/journeys.ts'
import { isMountAnimal, journeyCostLabels, mountCount } from '#model/rules/travel/quote-journey.ts'
import { groupTravellers } from '#model/rules/travel/travellers.ts'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'

type Costs = Journey['costs']

interface JourneyCostsProps {
  table: CampaignTable
  journey: Journey
  /** The prepared days. */
  preview: DowntimeReceipt | undefined
  /**
   * Used for the hints beside the switches; the slip counts the days of the preview instead.
   */
  days: number
  /**
   * Takes the complete costs, not a part of them, so each control spreads the present ones and
   * replaces its own field.
   */
  change: (costs: Costs) => void
}

/** What the next days of a journey cost, and who pays. Every figure is the prepared quote's. */
export function JourneyCosts(props: JourneyCostsProps) {
  const { table, journey, preview, days, change } = props
  const { costs, status } = journey
  const { fare } = costs
  // Party funds and the purses of player characters can pay; other purses aren't offered.
  const payers = table.purses.filter((purse) => purse.kind === 'party' || isPlayerCharacter(table, purse))
  const lines = preview?.quote.journey?.lines ?? []
  const others = preview ? otherLines(table, preview.quote) : []
  // Gathers the messages of this journey and of the other groups' journeys in the same downtime. A
  // quote may lack either, which adds nothing to the list.
  const held = [preview?.quote.journey, ...(preview?.quote.journeys ?? [])].flatMap((quote) => quote?.held ?? [])
  // No purse is found for the empty id, so without a chosen payer neither the selection nor the
  // balance is shown.
  const payer = findById(table.purses, costs.payerId ?? '')
  // Stays undefined without a preview, or if the quote has no balance for the payer; the line with
  // before and after is then left out.
  const balance = preview?.quote.balances.find(({ purseId }) => purseId === payer?.id)
  // An active journey shows its costs as text, and the choice of payer is gone with the switches.
  const isFixed = status === 'active'
  return (
    <>
      {fare && (
        <p>
          Coach fare · {formatCopper(fare.copper)} from{' '}
          {findById(table.purses, fare.payerId)?.name ?? "the booking's payer"}, once, on departure
          {lines.every(({ kind }) => kind !== 'fare') && ' (already paid)'}. Charged before rations and upkeep.
        </p>
      )}
      {isFixed && <p className="small hint">Optional lines were set when the journey was approved.</p>}
      <JourneyCostRow {...props} kind="rations" line={lines.find(({ kind }) => kind === 'rations')} days={days} />
      <JourneyCostRow {...props} kind="mounts" line={lines.find(({ kind }) => kind === 'mounts')} days={days} />
      {(costs.rations || costs.mounts) && !isFixed && (
        <SelectField
          label="Paid by"
          required
          options={payers}
          value={payer?.id}
          onChange={(payerId) => change({ ...costs, payerId })}
        />
      )}
      {held.map((text) => (
        <p key={text} className="loss">
          {text}
        </p>
      ))}
      {preview && (
        <section className="slip journey-quote" data-tone="paper" aria-label="Downtime quote">
          <p className="small hint">
            Downtime quote · {countOf(preview.days, 'day')} · day {preview.fromDay} → day{' '}
            {preview.fromDay + preview.days}
          </p>
          <h4 className="caps">Already in every downtime (unchanged)</h4>
          {others.length === 0 && <p className="small">No other income, upkeep or loan payments fall due.</p>}
          <ul className="lines">
            {others.map(({ id, name, isIncome, paid, unpaid }) => (
              <li key={id}>
                <span>{name}</span>
                <span className={isIncome ? 'figure gain' : 'figure'}>
                  {paid > 0 && (isIncome ? '+' : '−')}
                  {formatCopper(paid)}
                  {unpaid > 0 && ` (${formatCopper(unpaid)} unpaid)`}
                </span>
              </li>
            ))}
          </ul>
          {payer && balance && (
            <p className="journey-balance">
              <strong>
                {aroundNames(payer.name)} {formatCopper(balance.before)} → {formatCopper(balance.after)}.
              </strong>{' '}
              <span className="small">Nothing moves until you approve. Pressing again can&rsquo;t charge twice.</span>
            </p>
          )}
        </section>
      )}
    </>
  )
}

/** What the same days bring and cost apart from the journey, other groups' journeys included. */
function otherLines(table: CampaignTable, quote: DowntimeQuote) {
  // Agreements that neither pay nor owe anything in these days would be empty rows, so they are
  // dropped.
  const agreements = quote.lines.filter(({ paid, unpaid }) => paid > 0 || unpaid > 0)
  // Brings three sources into one row shape: agreements, estate movements and the cost lines of
  // other journeys. Estate copper counts as income when negative, so -30 becomes an income of 30
  // and is shown with a plus; 30 is shown with a minus.
  return [
    ...agreements.map((line) => ({ ...line, isIncome: line.kind === 'income' })),
    ...estateMovements(table, quote).map(({ purseId, summary, copper }) => ({
      id: `${purseId} ${summary}`,
      name: summary,
      isIncome: copper < 0,
      paid: Math.abs(copper),
      unpaid: 0,
    })),
    ...(quote.journeys ?? []).flatMap(({ journeyId, lines }) =>
      lines.map(({ kind, purseId, copper }) => {
        // The rows name the group, since several groups can be charged for the same kind of cost.
        const { name } = groupBadge(table, findById(journeysOf(table), journeyId)?.groupId)
        const payer = findById(table.purses, purseId)?.name
        // Journey and kind together keep the list keys apart when one journey has several lines.
        const id = `${journeyId} ${kind}`
        return { id, name: `${name}: ${journeyCostLabels[kind]} (${payer})`, isIncome: false, paid: copper, unpaid: 0 }
      }),
    ),
  ]
}

/**
 * The row takes all props of the whole section, plus its kind and that kind's line from the quote,
 * if there is one.
 */
interface CostRowProps extends JourneyCostsProps {
  kind: 'rations' | 'mounts'
  line: JourneyCostLine | undefined
}

/**
 * The keys match those in the costs and in the travel settings, so one kind looks up the label,
 * the switch and the price.
 */
const labels = { rations: 'Trail rations', mounts: 'Mount upkeep' } as const

/** One of the costs that the DM may switch on. */
function JourneyCostRow({ table, journey, kind, line, days, change }: CostRowProps) {
  const { costs, status, frozen } = journey
  const isOn = costs[kind]
  const label = labels[kind]
  // A journey under way shows the setting and the quoted line, and returns before the present
  // settings are read.
  if (status === 'active')
    return (
      <div>
        <p>
          {label}: {isOn ? 'on' : 'off'}
        </p>
        {line && <QuotedLine line={line} />}
      </div>
    )
  // This is the price of today. The quoted line below has its own unit price, so the two can
  // differ if the settings changed after the days were prepared.
  const { name, unitCopper } = travelSettings(readWorld(table.journal.world).travel)[kind]
  // Once the journey is frozen its recorded travellers count; before that, whoever is in the group
  // now.
  const travellers = frozen?.travellerIds ?? groupTravellers(table, journeyGroupId(journey)).map(({ id }) => id)
  // Four travellers for two days at 5 copper make 4 × 2 × 5 = 40 copper, which is the sum named
  // while the switch is off and nothing is quoted.
  const count = kind === 'rations' ? travellers.length : mountCount(table, costs.mountHoldingIds)
  const eaters =
    kind === 'rations' ? countOf(count, 'traveller') : count > 0 ? countOf(count, 'animal') : 'no animals chosen'
  const payer = findById(table.purses, costs.payerId ?? '')
  // Flipping a switch also fills in a payer: the chosen one if it still exists, else the default
  // party fund, else null. Without this the cost could be on with nobody named to pay.
  const payerId = payer?.id ?? defaultPartyFundId(table) ?? null
  // The estimate for mounts is hidden while no animal counts, because it would be 0. The choice of
  // animals appears once the mounts are switched on.
  return (
    <div className="grid gap-1">
      <SwitchRow
        label={label}
        checked={isOn}
        onChange={(next) => change({ ...costs, [kind]: next, payerId })}
        hint={`${eaters} × ${countOf(days, 'day')} × ${formatCopper(unitCopper)} (catalog: ${name})${payer ? ` · paid by ${payer.name}` : ''}`}
      />
      {line && <QuotedLine line={line} />}
      {!isOn && !line && (kind === 'rations' || count > 0) && (
        <p className="small hint">Off · would be {formatCopper(count * days * unitCopper)}</p>
      )}
      {kind === 'mounts' && isOn && <MountChoice table={table} travellers={travellers} costs={costs} change={change} />}
    </div>
  )
}

/**
 * Prints the figures of the quote as they are and recalculates nothing; short turns the line into
 * a warning that the payer can't cover it.
 */
function QuotedLine({ line: { copper, quantity, unitCopper, short } }: { line: JourneyCostLine }) {
  return (
    <p className={short ? 'small loss' : 'small'}>
      <strong className="figure">−{formatCopper(copper)}</strong> · {quantity} × {formatCopper(unitCopper)}
      {short && ' · the payer can’t cover this'}
    </p>
  )
}

interface MountChoiceProps extends Pick<JourneyCostsProps, 'table' | 'change'> {
  /**
   * The ids of the travellers are compared with the purse ids of holdings, as a character is known
   * by its purse.
   */
  travellers: readonly string[]
  costs: Costs
}

function MountChoice({ table, travellers, costs, change }: MountChoiceProps) {
  const funds = table.purses.filter(({ kind }) => kind === 'party').map(({ id }) => id)
  // Animals may belong to a traveller or to any party fund, whoever is chosen to pay.
  const holders = new Set([...travellers, ...funds])
  // Used-up holdings are left out, so an animal with quantity 0 can't be ticked.
  const held = table.holdings.filter(
    ({ kind, quantity, purseId }) => kind === 'item' && quantity > 0 && holders.has(purseId),
  )
  const animals = held.filter(isMountAnimal)
  // If nothing held is recognized as an animal, all held items are offered instead, so that the DM
  // can still pick one with an unusual name. As soon as one animal is recognized, the list narrows
  // to animals.
  const candidates = animals.length > 0 ? animals : held
  return (
    <fieldset>
      <legend className="label">Animals that count as mounts</legend>
      {candidates.length === 0 && <p className="small hint">No animals are held by the travellers or party funds.</p>}
      <TickRows
        rows={candidates.map(({ id, name, quantity }) => ({ id, name: `${name} × ${quantity}` }))}
        ticked={costs.mountHoldingIds}
        onTick={(ticked) => change({ ...costs, mountHoldingIds: ticked })}
      />
    </fieldset>
  )
}
