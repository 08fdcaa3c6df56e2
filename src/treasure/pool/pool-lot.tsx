/*
 * Shows one pooled holding with its worth, its claims and the controls that fit the seat. The
 * claims are read from the table at each render, while the purse being marked for is chosen by the
 * parent and comes in as a prop. Marking a claim and taking the lot out both report through the
 * same fault setter, so one error line serves the whole article. The DM also gets a fold button
 * and the actions that end the lot.
 */
import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { clsx } from 'clsx'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { isValueTold, unidentifiedBadge, unknownValueLabel } from '#model/rules/items/told-holding.ts'
import { lotClaims, lotClaimSummary } from '#model/rules/treasure/pool-lots.ts'
import { LedgerArt } from '#party/ledger-art.tsx'
import { formatMoment } from '#platform/format-moment.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { useAction } from '#shell/use-action.ts'
import { FoldButton } from '#ui/controls/fold-button.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useFault } from '#ui/messages/use-fault.ts'
import { Facts } from '#ui/lists/facts.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { stayInList } from '#ui/stay-in-list.ts'
import { ClaimControls } from './claim-controls.tsx'
import { ClaimPill } from './claim-pill.tsx'
import { lotOriginText, purseNameOr } from './pool-texts.ts'

interface PoolLotProps {
  table: CampaignTable
  lot: Holding
  claimants: readonly Purse[]
  /** For whom a claim may be marked here. */
  options: readonly Purse[]
  /**
   * Undefined when there is nobody to mark for; the claim controls are then left out.
   */
  chosen: Purse | undefined
  onChoose: (purseId: string) => void
  isDm: boolean
  isReadOnly: boolean
}

/** One thing, or one stack, of the pool: what it is, and who wants it. On a phone, the DM has it in a line that unfolds. */
export function PoolLot(props: PoolLotProps) {
  const { table, lot, claimants, options, chosen, onChoose, isDm, isReadOnly } = props
  const { id, name, quantity, notes, unidentified, pool } = lot
  const fund = purseNameOr(table, lot.purseId)
  const claims = lotClaims(table, id)
  // Marks a lot that still needs an answer from the player's chosen purse. A Pass is an answer
  // too, so it closes the lot just as Need does. For the DM this is never true.
  const isOpen = !isDm && chosen !== undefined && !claims.some(({ purseId }) => purseId === chosen.id)
  const [fault, setFault] = useFault()
  // Folding only switches a class on the article. The body stays mounted, so whatever state its
  // controls hold survives.
  const [isUnfolded, setUnfolded] = useState(false)
  const place = useRef<HTMLElement>(null)
  const unfold = (opens: boolean) => {
    // The new class has to be in the page before scrolling, otherwise the browser would measure
    // the article while it is still folded. Folding it up again does not scroll.
    flushSync(() => setUnfolded(opens))
    if (opens) place.current?.scrollIntoView({ block: 'nearest' })
  }
  // Goes through all claimants and not just the claims, so whoever has not answered is listed as
  // well, with the pill for none. The “(you)” test compares objects, so the options must be the
  // very purse objects that the claimants list holds.
  const names = claimants.map((purse) => {
    const claim = claims.find(({ purseId }) => purseId === purse.id)
    return (
      <li key={purse.id}>
        <ClaimPill choice={claim?.choice ?? 'none'} />
        <span>
          {purse.name}
          {!isDm && options.includes(purse) && ' (you)'}
          {claim?.by === 'dm' && <small>marked by the DM</small>}
        </span>
      </li>
    )
  })
  return (
    <article
      ref={place}
      className={clsx('pool-lot', isOpen && !isReadOnly && 'is-open', isDm && !isUnfolded && 'is-folded')}
      aria-labelledby={`lot-${id}`}
    >
      <LedgerArt holding={lot} />
      <div className="pool-lot-name">
        <h3 className="font-semibold" id={`lot-${id}`}>
          {name} {isDm && unidentified && <Badge>{unidentifiedBadge(lot, isDm)}</Badge>}
        </h3>
        {isDm && (
          <p className="small hint pool-lot-brief">
            × {quantity} · {claims.length > 0 ? lotClaimSummary(table, id) : 'No claims yet'}
          </p>
        )}
        <p className="small hint">
          <Facts of={[`× ${quantity}`, lotOriginText(table, lot), formatMoment(pool?.at ?? 0), isDm && `in ${fund}`]} />
        </p>
        {notes && <p className="small hint">“{notes}”</p>}
      </div>
      <LotWorth lot={lot} isDm={isDm} />
      {isDm && (
        <FoldButton className="pool-lot-fold" aria-label={`Claims on ${name}`} isOpen={isUnfolded} onFold={unfold} />
      )}
      <div className={clsx('pool-lot-body', isReadOnly && 'is-read-only')}>
        {chosen && !isReadOnly && (
          <ClaimControls
            lot={lot}
            options={options}
            chosen={chosen}
            onChoose={onChoose}
            claim={claims.find(({ purseId }) => purseId === chosen.id)}
            isDm={isDm}
            onFault={setFault}
          />
        )}
        <div className="pool-claims">
          {claims.length > 0 ? (
            <>
              <h4 className="hint">Party claims · {lotClaimSummary(table, id)}</h4>
              <ul>{names}</ul>
            </>
          ) : (
            <Disclosure variant="inline" summary={`No claims yet · ${claimants.length} can claim`}>
              <ul>{names}</ul>
            </Disclosure>
          )}
          {isDm && <LotEnd lot={lot} fund={fund} onFault={setFault} />}
        </div>
        <ErrorLine>{fault}</ErrorLine>
      </div>
    </article>
  )
}

function LotWorth({ lot, isDm }: { lot: Holding; isDm: boolean }) {
  const { unitCopper, quantity } = lot
  // This check comes before any amount is rendered, so a player who has not been told the value
  // gets the label and no copper figure.
  if (!isValueTold(lot, isDm)) return <p className="pool-worth hint small">{unknownValueLabel}</p>
  const line = (label: string, copper: number) => (
    <span>
      <span className="hint">{label}</span> <Worth copper={copper} ruled />
    </span>
  )
  // A single item needs one amount, as each and total would be the same. Four units at 250 copper
  // show 250 each and 1000 in total.
  if (quantity === 1) return <p className="pool-worth pool-worth--one">{line('recorded value', unitCopper)}</p>
  return (
    <p className="pool-worth">
      {line('each', unitCopper)} {line('total', unitCopper * quantity)}
    </p>
  )
}

interface LotEndProps {
  lot: Holding
  fund: string
  onFault: (text: string) => void
}

/** What the DM can do with a lot besides marking claims. */
function LotEnd({ lot, fund, onFault }: LotEndProps) {
  const { isBusy, whileBusy } = useAction()
  // The command id is renewed only after a success. When taking out fails, the next press sends
  // the same id again, so it repeats the same command and does not start a new one.
  const { commandId, renew } = useCommandId(lot.id)
  const { lootPoolSet } = useLedgerActions()
  const takeOut = async () => {
    const fault = await whileBusy(() => lootPoolSet(lot.id, false, { commandId }))
    if (fault === null) renew()
    // Null stands for success and becomes an empty text, which also clears an error left by an
    // earlier attempt.
    onFault(fault ?? '')
  }
  // The enclosing article is looked up at the moment of the click, before the action runs, because
  // a lot taken out of the pool drops out of the list.
  return (
    <p className="pool-lot-end">
      <TextButton
        disabled={isBusy}
        onClick={({ currentTarget }) => void stayInList(currentTarget.closest('.pool-lot'), '.pool-lot', takeOut)}
      >
        Take out of pool (keep in {fund})
      </TextButton>
      <ArrowLink href={`/features/review?from=%2Fparty#loot-${lot.id}`}>Resolve this item</ArrowLink>
    </p>
  )
}
