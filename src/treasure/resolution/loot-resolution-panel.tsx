/*
 * Lets the DM choose how pooled items are handed out, see the resulting plan and confirm it. One
 * resolution object, made once in Panel, carries the choices, the plan and any fault; the parts
 * below read it and answer through its change function, so the choosing side and the outcome side
 * stay in step. Submitting goes through a check of the whole form first. Taking an item out of the
 * pool is the one action here that calls the ledger directly rather than through the resolution.
 */
import { useLocation } from '@tanstack/react-router'
import { type ReactNode, useRef } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerState, useRoomLink, useSeat, useTable } from '#ledger/use-ledger.ts'
import { groupBy } from '#model/base/group-by.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { lotNames } from '#model/rules/items/lot-names.ts'
import { toldHolding } from '#model/rules/items/told-holding.ts'
import { partyFunds } from '#model/rules/party/party-funds.ts'
import { lotClaims, lotClaimSummary, poolClaimants } from '#model/rules/treasure/pool-lots.ts'
import type { ResolutionPlan } from '#model/rules/treasure/resolution/plan-resolution.ts'
import { placeAfter } from '#model/rules/treasure/resolution/turn-order.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { CampaignHistoryNote } from '#shell/history/campaign-history-note.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { RadioRow } from '#ui/controls/radio-row.tsx'
import { reportFault } from '#ui/controls/report-fault.ts'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { LateNotice } from '#ui/messages/late-notice.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { purseNameOr, resolutionEvents } from '../pool/pool-texts.ts'
import { AwardRows } from './award-rows.tsx'
import { FavourSwitch } from './favour.tsx'
import { ResolutionPreview } from './resolution-preview.tsx'
import { ResolutionReceipt } from './resolution-receipt.tsx'
import { type Resolution, useResolution } from './use-resolution.ts'
import './resolution.css'

interface LootResolutionPanelProps {
  /** Other requests follow, which it would push out of sight. */
  isFolded?: boolean | undefined
}

/** Where the DM hands out what the party found. Everything is shown before it happens. */
export function LootResolutionPanel({ isFolded = false }: LootResolutionPanelProps) {
  // Panel is a component of its own so that useResolution runs only once a table is there and the
  // seat is the DM's. Anyone else gets nothing at all, not an empty section.
  const { ready } = useLedgerState()
  const table = useTable()
  const isDm = useSeat().role === 'dm'
  return ready && table && isDm ? <Panel table={table} isFolded={isFolded} /> : null
}

function Panel({ table, isFolded }: { table: CampaignTable; isFolded: boolean }) {
  const resolution = useResolution(table)
  // Wraps both the choices and the outcome, so the fault check before submitting covers every
  // field in either. submit runs only when reportFault returns something falsy.
  const part = useRef<HTMLDivElement>(null)
  // Matches the ids that LotBox gives its rows. A link to a single lot has to open the section, or
  // the row it points to would stay folded away; both places must keep the same prefix.
  const isLotAddressed = useLocation({ select: ({ hash }) => hash.startsWith('loot-') })
  const { lots, wanted, receiptId, fault } = resolution
  // Undefined as long as no recorded resolution carries receiptId. Once found, it also reveals the
  // section, and it is drawn in the empty state too, since resolving the last lots leaves the pool
  // with nothing in it.
  const receipt = resolutionEvents(table).find(({ lootResolution }) => lootResolution.id === receiptId)
  // Units and lots are counted apart: two lots of 3 and 1 give 4 items, while the "ready" figure
  // beside it counts entries of wanted.
  const units = lots.reduce((sum, { quantity }) => sum + quantity, 0)
  const summary = lots.length > 0 ? `${countOf(units, 'item')} · ${wanted.length} ready` : 'None pending'
  const funds = partyFunds(table)
  // Names just the funds that hold a pooled lot. The unfiltered list is still needed below, to
  // tell an empty pool from a campaign that has no party fund.
  const holding = funds.filter(({ id }) => lots.some(({ purseId }) => purseId === id)).map(({ name }) => name)
  // With no lots, Outcome isn't drawn, so the empty state needs an ErrorLine of its own; without
  // it, a fault that arrives as the pool empties would go unseen.
  return (
    <FoldSection
      title={
        <span className="resolve-title">
          Treasure pool claims <small>{summary}</small>
        </span>
      }
      anchorId="treasure-pool-claims"
      defaultOpen={lots.length > 0 && !isFolded}
      reveal={receipt !== undefined || isLotAddressed}
    >
      {lots.length > 0 ? (
        <>
          <p className="small hint">
            The treasure pool of {holding.join(', ')}. Players' claims are requests; choosing here is what moves items.
            Unmarked counts as Pass.
          </p>
          <div ref={part} className="resolve">
            <How table={table} resolution={resolution} />
            <div className="resolve-outcome">
              {receipt && <ResolutionReceipt table={table} event={receipt} />}
              <Outcome
                table={table}
                resolution={resolution}
                onResolve={() => void (reportFault(part.current) || resolution.submit())}
              />
            </div>
          </div>
        </>
      ) : (
        <>
          {receipt && <ResolutionReceipt table={table} event={receipt} />}
          <ErrorLine>{fault}</ErrorLine>
          <p className="hint py-2">
            {funds.length > 0
              ? 'Nothing is in the treasure pool.'
              : 'The treasure pool lives in a party fund; this campaign has none.'}
          </p>
        </>
      )}
      <ArrowLink href="/party?section=pool">Open the treasure pool</ArrowLink>
    </FoldSection>
  )
}

interface PartProps {
  table: CampaignTable
  resolution: Resolution
}

/** All that there is to choose. */
function How({ table, resolution }: PartProps) {
  const { choices, change, blocked } = resolution
  const { method } = choices
  const claimants = poolClaimants(table)
  // Looked up among all purses rather than among the claimants, so the last receiver is found even
  // when no longer claiming. Before any rotation is recorded this is undefined, and placeAfter has
  // to cope with that.
  const last = table.purses.find(({ id }) => id === table.journal.lootClaims?.rotation?.lastPurseId)
  // This is the next place among the claimants of the whole pool. An item's own Need and Greed
  // claims can still send it to somebody else. With no claimants the lookup finds nothing and the
  // text says "nobody yet".
  const next = claimants[placeAfter(claimants, last)]?.name ?? 'nobody yet'
  const option = (id: typeof method, label: string, hint: string) => (
    <RadioRow
      name="loot-method"
      label={label}
      hint={hint}
      checked={method === id}
      onChoose={() => change({ method: id })}
    />
  )
  // The method decides which parts appear: roll settings for random only, award rows for choosing
  // by hand, and tick boxes for the two methods that work through several lots at once.
  return (
    <div className="resolve-how" data-every-tap>
      {blocked && <p className="banner">{blocked}</p>}
      <fieldset>
        <legend className="caps">How to resolve</legend>
        {option('manual', 'One at a time', 'You choose who receives each item.')}
        {option(
          'random',
          'Random: Need, then Greed',
          'Need claimants first; if none, Greed. Each rolls d100, highest first. Ties roll again.',
        )}
        {option(
          'round-robin',
          'Round-robin',
          `Next in line among each item's Need claimants, then Greed. Next: ${next}.`,
        )}
      </fieldset>
      {method === 'random' && <Rolls resolution={resolution} />}
      <FavourSwitch resolution={resolution} claimants={claimants} />
      {method === 'manual' ? (
        <AwardRows table={table} resolution={resolution} />
      ) : (
        <LotBoxes table={table} resolution={resolution} />
      )}
    </div>
  )
}

function Rolls({ resolution: { choices, change } }: Pick<PartProps, 'resolution'>) {
  const { joined } = useRoomLink()
  // Read for the hint alone. The control shows and writes choices.rollMode, so picking another
  // mode here concerns the resolution and not the device's preference.
  const { rollMode } = usePreferences().prefs
  // The option's value stays 'server' whether or not a room is joined; only its label turns into
  // "Device rolls" when offline.
  return (
    <div className="resolve-rolls">
      <span className="caps">Rolls</span>
      <SegmentedControl
        label="Rolls"
        value={choices.rollMode}
        onChange={(mode) => change({ rollMode: mode })}
        options={{ server: joined ? 'Server rolls' : 'Device rolls', manual: 'Pen & Paper' }}
      />
      <p className="small hint">
        From this device's Roll mode ({rollMode === 'manual' ? 'Pen & Paper' : 'Virtual'}).{' '}
        {joined ? "Pen & Paper follows the campaign's manual-roll policy." : "Offline, the DM's device rolls."}
      </p>
    </div>
  )
}

function LotBoxes({ table, resolution }: PartProps) {
  const { lots, selected, change } = resolution
  // The resolution hands out selected lots but takes back ids, so each tick turns the selection
  // into ids first. Ticking appends one id, unticking filters it out, and the other lots keep
  // their place.
  const ids = selected.map(({ id }) => id)
  // Built from all lots together and then asked lot by lot, using the told form of the holding
  // both times. Names should therefore not be worked out from one lot alone.
  const nameOf = lotNames(lots.map(toldHolding))
  return (
    <fieldset>
      <legend className="caps">
        Items to resolve · {selected.length} of {lots.length} selected
      </legend>
      {lots.map((lot) => (
        <LotBox
          key={lot.id}
          table={table}
          lot={lot}
          name={nameOf(toldHolding(lot))}
          checked={ids.includes(lot.id)}
          onChange={(checked) => change({ selected: checked ? [...ids, lot.id] : ids.filter((id) => id !== lot.id) })}
        />
      ))}
    </fieldset>
  )
}

interface LotBoxProps {
  table: CampaignTable
  lot: Holding
  name: string
  checked: boolean
  onChange: (checked: boolean) => void
}

function LotBox({ table, lot, name, checked, onChange }: LotBoxProps) {
  // Has to start with "loot-", as Panel looks for that prefix in the address to unfold the
  // section.
  const anchorId = `loot-${lot.id}`
  const isAddressed = useAddressed(anchorId)
  const marks = lotClaims(table, lot.id)
  // Claimants of the pool less the marks on this lot: with 5 claimants and 3 marks, the hint ends
  // in "waiting for 2". At zero or below, that part is left out.
  const waiting = poolClaimants(table).length - marks.length
  return (
    <div id={anchorId} className={isAddressed ? 'is-revealed scroll-mt-24' : 'scroll-mt-24'}>
      <CheckboxRow
        checked={checked}
        onChange={onChange}
        label={`${name} × ${lot.quantity}`}
        hint={`${marks.length > 0 ? lotClaimSummary(table, lot.id) : 'no claims'}${waiting > 0 ? ` · waiting for ${waiting}` : ''}`}
      />
    </div>
  )
}

/** What comes of the choices, and the button that does it. */
function Outcome({ table, resolution, onResolve }: PartProps & { onResolve: () => void }) {
  const { plan, choices, hint, fault, isBusy, isByHand, isReadingHistory, isHistoryWhole, canSend } = resolution
  const isManual = choices.method === 'manual'
  const noPlan = isManual ? 'Choose who receives the item.' : 'Select at least one item with claims.'
  // Open rolls count only when the DM enters them by hand. Otherwise they are made on confirming,
  // and asking for totals would make no sense.
  const missing = isByHand && plan ? plan.missing : 0
  const toRoll = missing > 0 && `Enter ${countOf(missing, 'more d100 total')} (whole numbers from 1 to 100)`
  // Beside the button: on a phone, all else may be out of sight.
  const why = hint || toRoll || (!plan && noPlan)
  // While history is being read, the reason beside the button is held back, because the loading
  // line or the history note already says what is being waited for.
  return (
    <div className="sheet resolve-out" data-tone="paper">
      {plan && <ResolutionPreview table={table} resolution={resolution} plan={plan} />}
      {isReadingHistory &&
        (isHistoryWhole ? <p role="status">Loading…</p> : <CampaignHistoryNote what="Favour totals" />)}
      {plan && !isManual && <Unmarked table={table} resolution={resolution} plan={plan} />}
      {plan && <Confirmation table={table} resolution={resolution} plan={plan} />}
      <div className="resolve-foot">
        {why && !isReadingHistory && <p className="small hint">{why}</p>}
        <ErrorLine>{fault && faultText(fault)}</ErrorLine>
        <Button disabled={!canSend} onClick={onResolve}>
          {buttonText(resolution)}
        </Button>
        {isManual && <TakeOut resolution={resolution} />}
        <LateNotice isWaiting={isBusy}>
          Waiting for the campaign to confirm. Pressing again can't move items twice.
        </LateNotice>
      </div>
    </div>
  )
}

function faultText(fault: string): ReactNode {
  // Splits after the last "Nothing moved." to set that part in bold: "The pool changed. Nothing
  // moved. Look again." gives the first two sentences, then the rest. Without the phrase, most is
  // undefined and the whole text lands in rest. The s flag lets a fault span several lines and
  // still match.
  const [, most, rest] = /^(.*Nothing moved\.)?(.*)$/s.exec(fault) ?? []
  return (
    <span>
      <strong>{most}</strong>
      {rest} Your selections are kept.
    </span>
  )
}

function buttonText({ plan, choices, isByHand, isBusy }: Resolution): string {
  // Only rolls made on confirming count. Totals entered by hand are already there, so the button
  // then speaks of resolving.
  const isRolling = choices.method === 'random' && !isByHand && plan?.lots.some(({ needsRolls }) => needsRolls)
  if (isBusy) return isRolling ? 'Rolling and resolving…' : 'Resolving…'
  const units = (plan?.lots ?? []).reduce((sum, { quantity }) => sum + quantity, 0)
  // Covers a missing plan as well as one that moves nothing, and keeps "0 items" off the button.
  if (units === 0) return 'Resolve items'
  if (isRolling) return `Roll and resolve ${countOf(units, 'item')}`
  const [first, second] = plan?.lots ?? []
  // A single lot is called by its name whatever its quantity; two lots of 2 and 1 read "Resolve 3
  // items". A plan that rolls has returned above and shows a count even for one lot.
  return first && !second ? `Resolve ${first.name}` : `Resolve ${countOf(units, 'item')}`
}

interface PlannedProps extends PartProps {
  plan: ResolutionPlan
}

/** Who has said nothing yet; they may only not have looked. */
function Unmarked({ table, resolution, plan }: PlannedProps) {
  const open = plan.lots.filter(({ unmarked }) => unmarked.length > 0)
  if (open.length === 0) return null
  // Lots that the same people left unmarked share one sentence: if Hemi skipped both Rope and
  // Lamp, it reads "Hemi hasn't marked Rope, Lamp." The joined names are the key, so the order of
  // unmarked matters too.
  const groups = groupBy(open, ({ unmarked }) => unmarked.map((id) => purseNameOr(table, id)).join(', '))
  const told = Array.from(groups, ([names, lots]) => {
    // The first lot can speak for its group, since lots under one key list the same names.
    const verb = lots[0]?.unmarked.length === 1 ? "hasn't" : "haven't"
    return `${names} ${verb} marked ${lots.map(({ name }) => name).join(', ')}.`
  })
  // Takes the open lots out of the selection and does nothing to the pool or its claims, so they
  // can be ticked again later.
  const leave = () => {
    const ids = open.map(({ holdingId }) => holdingId)
    resolution.change({ selected: resolution.selected.map(({ id }) => id).filter((id) => !ids.includes(id)) })
  }
  return (
    <p className="banner">
      {told.join(' ')} If you resolve now, they count as Pass.{' '}
      <LinkButton onClick={leave}>
        {open.length === 1 ? 'Leave that one for later' : `Leave those ${open.length} for later`}
      </LinkButton>
    </p>
  )
}

function Confirmation({ table, resolution, plan }: PlannedProps) {
  const { joined } = useRoomLink()
  const { isByHand, isFavoured, basis } = resolution
  const units = plan.lots.reduce((sum, { quantity }) => sum + quantity, 0)
  // A set, so that somebody who receives from several lots is named once.
  const recipients = new Set(plan.lots.flatMap(({ awards }) => awards.map(({ purseId }) => purseId)))
  // Recipients are named only when every lot has awards. With one roll outstanding, the list would
  // leave out whoever wins it.
  const isDecided = plan.lots.every(({ awards }) => awards.length > 0)
  const names = [...recipients].map((purseId) => purseNameOr(table, purseId)).join(', ')
  // needsRolls tells that dice decide a lot, not that they are still to come; with totals entered
  // by hand, it can be true alongside awards.
  const isRolled = plan.lots.some(({ needsRolls }) => needsRolls)
  return (
    <div className="resolve-confirm">
      <h4 className="font-semibold">Confirm the resolution</h4>
      <ul className="say">
        <li>
          {countOf(units, 'item leaves', 'items leave')} the treasure pool
          {isDecided && ` and ${units === 1 ? 'goes' : 'go'} to ${names}`}.
        </li>
        {isRolled && (
          <li>
            {isByHand
              ? 'Your Pen & Paper totals are recorded as entered by the DM.'
              : `${joined ? 'The room server' : 'This device'} rolls now. The rolls are recorded and can't be rolled again.`}
          </li>
        )}
        {isFavoured && (
          <li>
            Favour whoever is behind is on ({basis === 'session' ? 'this session' : 'campaign to date'}); the totals it
            used are recorded on the receipt.
          </li>
        )}
        <li>
          All items move or none do. If a claim{isFavoured && " or anyone's total"} changes before you confirm (for
          example a split lands), nothing moves and you review again.
        </li>
      </ul>
    </div>
  )
}

/** The item stays with the fund, and nobody gets it. */
function TakeOut({ resolution: { manualLot, isBusy, setFault } }: Pick<PartProps, 'resolution'>) {
  const { isBusy: isTaking, whileBusy } = useAction()
  const { lootPoolSet } = useLedgerActions()
  // The id belongs to this lot and is renewed only after success. A retry after a fault thus sends
  // the same id, marking it as the same command and not a second one.
  const { commandId, renew } = useCommandId(manualLot?.id)
  // Stands after the hooks because React needs them called in the same order on each render, even
  // when no lot is chosen.
  if (!manualLot) return null
  const takeOut = async () => {
    const fault = await whileBusy(() => lootPoolSet(manualLot.id, false, { commandId }))
    // null means success. A fault goes to the resolution, so it appears in the same line as a
    // failed submit.
    if (fault === null) renew()
    else setFault(fault)
  }
  return (
    <Button variant="secondary" disabled={isBusy || isTaking} onClick={() => void takeOut()}>
      Take out of pool
    </Button>
  )
}
