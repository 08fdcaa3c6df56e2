/*
 * Lets the DM enter an encounter's coins and decide who gets them. Whether the encounter has a
 * coinSplit is the switch between the two ways: without it one purse is chosen, with it the
 * recipients and the leftover rule are edited. Edits go through change as functions of the current
 * encounter and come back as props, so no second copy of the award is kept here. The split's plan
 * is worked out by the caller and merely displayed. The one piece of local state is the last
 * single recipient, which is also kept on the device for the next encounter.
 */
import { useState } from 'react'
import type { OpenEncounter } from '#ledger/encounters/use-open-encounter.ts'
import { coinNames, coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper, formatCount } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { defaultRemainderRule, type SplitPlan, usualRecipients } from '#model/rules/splits/plan-coin-split.ts'
import { LeftoverRulePicker } from '#party/split/leftover-rule-picker.tsx'
import { SplitPreview } from '#party/split/split-preview.tsx'
import { SplitRecipientPicker } from '#party/split/split-recipient-picker.tsx'
import { keepValue, ownersKey, readValue } from '#platform/device-values.ts'
import { Button } from '#ui/controls/button.tsx'
import { RadioRow } from '#ui/controls/radio-row.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { CoinCountInput } from '#ui/money/money-input.tsx'
import { CoinDisc } from '#ui/money/coin-disc.tsx'
import { FormEntry } from '../form-entry.tsx'
import { RecipientSelect } from './recipient-select.tsx'

/** Where the coins' recipient is chosen. */
export const coinFieldId = 'award-coins-to'

/**
 * The split once it is known to exist; on the encounter itself its absence means that one purse
 * gets the coins.
 */
type CoinSplit = NonNullable<Encounter['coinSplit']>

interface CoinAwardProps {
  encounter: Encounter
  table: CampaignTable
  purses: readonly Purse[]
  /**
   * An object is a finished split to preview, a string is the message shown in its place, and
   * undefined shows neither.
   */
  plan: SplitPlan | string | undefined
  /** The campaign, whose next encounter begins with the same recipient. */
  scope: string
  /**
   * Takes a function of the encounter as it is now. Build the next state from that argument and
   * not from the rendered encounter, or an edit made since the last render could be overwritten.
   */
  change: OpenEncounter['change']
}

/** The coins that were found: all to one purse, or shared. */
export function CoinAward({ encounter, table, purses, plan, scope, change }: CoinAwardProps) {
  const { coins, coinSplit } = encounter
  const copper = coinsToCopper(coins)
  // Starts an even split with the usual recipients, at most 20 of them. Choosing one purse later
  // removes coinSplit altogether, so coming back here begins again from these defaults and not
  // from the earlier ticks.
  const share = () => {
    const rule = defaultRemainderRule(table)
    // Found coins come out of no purse, so a table whose default is to leave the remainder with
    // the source gets the party fund rule here. SplitCoins refuses 'source' for the same reason.
    const fresh: CoinSplit = {
      purseIds: usualRecipients(table, 'dm').slice(0, 20),
      remainderRule: rule === 'source' ? 'party-fund' : rule,
    }
    // Clears the single recipient in the same change that adds the split, so the encounter never
    // names two destinations for its coins.
    change((now) => ({ ...now, coinPurseId: '', coinSplit: fresh }))
  }
  return (
    <section className="award-part" aria-labelledby="award-coins">
      <h3 id="award-coins" className="subheading figure">
        Total {formatCopper(copper)} <span className="small hint">({formatCount(copper)} cp)</span>
      </h3>
      <div className="form-entries award-coins">
        {coinNames.map((coin) => (
          <FormEntry
            key={coin}
            label={
              <>
                <CoinDisc coin={coin} /> {coin.toUpperCase()}
              </>
            }
          >
            <CoinCountInput
              coin={coin}
              max={1_000_000}
              value={coins[coin]}
              onChange={(count) => change((now) => ({ ...now, coins: { ...now.coins, [coin]: count } }))}
            />
          </FormEntry>
        ))}
      </div>
      <fieldset>
        <legend className="font-semibold">Coins go to</legend>
        <div className="award-ways">
          <RadioRow
            name="award-coins"
            label="One purse"
            hint="Every coin goes to one recipient, in the coin types above."
            checked={!coinSplit}
            onChoose={() => change(({ coinSplit: _, ...now }) => ({ ...now, coinPurseId: '' }))}
          />
          <RadioRow
            name="award-coins"
            label="Split evenly among"
            hint="Each share is paid largest coins first (gold, silver, copper)."
            checked={coinSplit !== undefined}
            onChoose={share}
          />
        </div>
      </fieldset>
      {coinSplit ? (
        <SplitCoins encounter={encounter} coinSplit={coinSplit} table={table} plan={plan} change={change} />
      ) : (
        <OneRecipient encounter={encounter} purses={purses} scope={scope} change={change} />
      )}
    </section>
  )
}

function OneRecipient({ encounter, purses, scope, change }: Omit<CoinAwardProps, 'table' | 'plan'>) {
  const { coins, coinPurseId } = encounter
  // The scope is part of the key, so a recipient remembered in one campaign is not suggested in
  // another.
  const key = ownersKey`coinreckon.award.coinRecipient.${scope}`
  // The function form reads the device's storage on the first render alone; after that, setLast
  // keeps the state in step with what is stored.
  const [last, setLast] = useState(() => readValue(key) ?? '')
  // Looked up among the present purses: a remembered purse that has been removed finds nothing,
  // and the shortcut button stays away.
  const lastPurse = purses.find(({ id }) => id === last)
  const give = (purseId: string) => change((now) => ({ ...now, coinPurseId: purseId }))
  return (
    <>
      <RecipientSelect
        id={coinFieldId}
        label="Coin recipient"
        purses={purses}
        value={coinPurseId}
        onChange={(purseId) => {
          give(purseId)
          // Clearing the select empties the encounter's recipient but leaves the remembered one,
          // so the shortcut is offered again.
          if (!purseId) return
          keepValue(key, purseId)
          setLast(purseId)
        }}
      />
      {!coinPurseId && lastPurse && coinsToCopper(coins) > 0 && (
        <Button variant="secondary" className="justify-self-start" onClick={() => give(lastPurse.id)}>
          Coins to {lastPurse.name}, as last time
        </Button>
      )}
    </>
  )
}

/**
 * Edits the recipients and leftover of an existing split, with a preview or an error beneath.
 */
function SplitCoins(props: Omit<CoinAwardProps, 'purses' | 'scope'> & { coinSplit: CoinSplit }) {
  const { encounter, coinSplit, table, plan, change } = props
  const { purseIds, remainderRule, remainderPurseId = '' } = coinSplit
  // Gold is left out because it is paid as gold anyway. The note below appears for any platinum or
  // electrum, or from ten silver or ten copper: 12 sp bring it up, while 9 sp and 9 cp do not.
  const { cp, sp, ep, pp } = encounter.coins
  // Replaces the whole split, so a field that is not passed is dropped. That is how a change of
  // rule also clears the purse chosen for the leftover.
  const set = (next: CoinSplit) => change((now) => ({ ...now, coinSplit: next }))
  const readPlan = typeof plan === 'object' ? plan : null
  return (
    <div id={coinFieldId} className="award-stack">
      <SplitRecipientPicker
        table={table}
        actor="dm"
        selected={purseIds}
        onChange={(ids) => {
          // Holds the same limit of 20 as a fresh split; ticks beyond it are cut from the end.
          const ticked = ids.slice(0, 20)
          // Under the party fund rule the leftover's purse need not be a recipient, so it survives
          // any change of ticks. Under another rule it must still be ticked: with a and b sharing
          // and b taking the leftover, unticking b forgets that choice.
          const keeps = remainderRule === 'party-fund' || ticked.includes(remainderPurseId)
          set({ purseIds: ticked, remainderRule, ...(keeps && remainderPurseId && { remainderPurseId }) })
        }}
      />
      <LeftoverRulePicker
        table={table}
        rule={remainderRule}
        onRule={(rule) => rule !== 'source' && set({ purseIds, remainderRule: rule })}
        plan={readPlan}
        sourceId={null}
        recipientIds={purseIds}
        purseId={remainderPurseId}
        onPurseId={(id) => set({ purseIds, remainderRule, ...(id && { remainderPurseId: id }) })}
        encounter
        isDm
        projected={false}
      />
      {readPlan && (
        <SplitPreview
          plan={readPlan}
          table={table}
          title="Coin preview"
          {...((pp > 0 || ep > 0 || sp >= 10 || cp >= 10) && {
            note: 'Platinum, electrum and loose silver or copper become gold, silver and copper in the shares.',
          })}
        />
      )}
      {typeof plan === 'string' && <ErrorLine>{plan}</ErrorLine>}
    </div>
  )
}
