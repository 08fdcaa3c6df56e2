/*
 * Decides what the loot tab shows: an editor while the encounter has no award, and the receipt
 * once it has one. The editor derives the split plan, the preview of recipients and the list of
 * what is missing from the same campaign table and encounter, and passes them to the parts that
 * display them. Handing out goes through a validity check, a question to the DM and then the award
 * request, and a refusal at any step ends it. Experience can be given along with the loot or, if
 * the award has none, later from the receipt.
 */
import { useMemo, useRef, useState } from 'react'
import { toast } from '#platform/toasts.ts'
import type { EncounterDetail } from '#contract/encounters/encounter-requests.ts'
import type { OpenEncounter } from '#ledger/encounters/use-open-encounter.ts'
import { useRoomLink, useTable } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { formatCount } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { hasLoot, lootAwardReadiness } from '#model/rules/encounters/award-readiness.ts'
import { encounterReason, standingAward } from '#model/rules/encounters/encounter-xp.ts'
import {
  coinShares,
  encounterSplitPlan,
  leftOutOfSplit,
  previewLootRecipients,
} from '#model/rules/encounters/loot-review.ts'
import { partyFunds, pursesToChoose } from '#model/rules/party/party-funds.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { playSound } from '#platform/sound.ts'
import { TurnNotice } from '#shell/connection/turn-notice.tsx'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { FallenTokens } from '#tabletop/encounter/fallen-tokens.tsx'
import { Button } from '#ui/controls/button.tsx'
import { reportFault } from '#ui/controls/report-fault.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { useIsCampaignOpen } from '../use-is-campaign-open.ts'
import { AwardReceipt, LootSummary, showAwardReceipt } from './award-receipt.tsx'
import { CoinAward } from './coin-award.tsx'
import { currentXpChoice, EncounterXpAward } from './encounter-xp-award.tsx'
import { FightWounds } from './fight-wounds.tsx'
import { LootList } from './loot-list.tsx'
import { LootTables } from './loot-tables.tsx'
import { missingInPlace, missingXp, TransferBar, TransferReview } from './transfer.tsx'
import { readXpChoice, type XpChoice } from './xp-choice.ts'
import './loot.css'

interface LootTabProps {
  open: OpenEncounter
  saved: EncounterDetail
  encounter: Encounter
  /**
   * Disables all fields of the editor at once through the fieldset and hides the loot tables.
   */
  isLocked: boolean
  /** What the DM chose of the experience; it outlasts a look at another tab. */
  xp: Partial<XpChoice>
  setXp: (next: Partial<XpChoice>) => void
  onRename: () => void
  /**
   * Called once the award has gone through, and before the receipt is brought into view.
   */
  onSaved: () => void
}

/** What an encounter leaves behind: prepared beforehand, decided after the fight, and handed out once. */
export function LootTab(props: LootTabProps) {
  const { saved } = props
  // There is nothing to draw without a campaign table, so the tab stays empty until there is one.
  const table = useCampaignOf(saved)
  if (!table) return null
  // A recorded award takes precedence over the status, so the editor can't appear again for loot
  // that was handed out.
  if (saved.award) return <Awarded {...props} award={standingAward(table, saved.award)} table={table} />
  return <LootEditor {...props} table={table} />
}

/** The campaign that gets the loot: the open one, or of another one as much as came with the encounter. */
function useCampaignOf({ code, purses, splitTable }: EncounterDetail): CampaignTable | undefined {
  // For another campaign, its purses and the fields of `splitTable` are laid over the open table.
  // Whatever those don't bring still comes from the open campaign, so don't rely on other fields
  // in that case.
  const table = useTable()
  const { code: roomCode } = useRoomLink()
  const isOpen = code === 'device' || code === roomCode
  return useMemo(
    () => (isOpen || !table ? table : { ...table, purses, ...splitTable }),
    [isOpen, table, purses, splitTable],
  )
}

/** Who has to finish a turn first, in the shared campaign that the loot goes to. */
function useSharedTurn(code: string) {
  const room = useRoomState()
  // Another room's turn has no bearing on this loot, so the result is undefined unless the joined
  // room is the one it goes to.
  if (!room.joined || room.code !== code) return undefined
  const { live, mine, pending, seats, seatId } = room
  // By turns, what the DM has done in this one is sent first.
  const others = seats.reduce((sum, seat) => sum + (seat.id === seatId ? 0 : seat.pending), 0)
  // With 3 and 1 changes pending on other seats, `others` is 4. While live, a room total of 5 wins
  // and gives 5; otherwise the DM's own pending changes are left out and it stays 4.
  return { live, mine, pending: live ? Math.max(pending, others) : others }
}

function LootEditor(props: LootTabProps & { table: CampaignTable }) {
  const { open, saved, encounter, isLocked, table, xp, setXp, onRename, onSaved } = props
  const { isDirty, isBusy, change } = open
  // Missing fields mean an encounter that can be edited and that awards experience in points.
  const { status, revision, readOnly = false, code, xpMode = 'xp' } = saved
  const isInReview = status === 'review'
  const shared = useSharedTurn(code)
  const { joined } = useRoomLink()
  const isOpenHere = useIsCampaignOpen(code)
  // The loot goes to a campaign that isn't the open one. Encounters on the device or in the
  // personal store don't count as such.
  const isElsewhere = !isOpenHere && code !== 'device' && code !== 'personal'
  // Memoized because the list is a prop of each loot row; a new array at every render would defeat
  // their `memo`.
  const purses = useMemo(() => pursesToChoose(table), [table])
  const { poolFundId } = encounter
  const pool = useMemo(() => {
    const funds = partyFunds(table)
    // Falls back to the first fund if none was chosen or the chosen one is gone, and is undefined
    // only where the party has no fund.
    return { funds, fund: funds.find(({ id }) => id === poolFundId) ?? funds[0] }
  }, [table, poolFundId])
  // An object is a plan that can be carried out, while a string is the reason why the coins can't
  // be given. The string ends up in `missing` below, unless the readiness check already complains
  // about the coins.
  const plan = encounterSplitPlan(table, encounter)
  const shares = typeof plan === 'object' ? coinShares(plan) : undefined
  const preview = previewLootRecipients(encounter, purses, shares, pool.fund ?? null)
  // Empty unless coins are split by a workable plan. The question in `handOut` trims the space
  // that an empty text would leave behind.
  const leftOut = shares && encounter.coinSplit ? leftOutOfSplit(table, encounter.coinSplit) : ''
  // `xp` holds just what the DM has picked, so it is completed from the table, the encounter and
  // the mode before it is read.
  const choice = currentXpChoice(table, encounter, xpMode, xp)
  const read = readXpChoice(choice)
  const { input, problem } = read
  const { transfer } = lootAwardReadiness({
    status,
    body: encounter,
    recipients: purses,
    dirty: isDirty,
    // It lasts a moment, in which the button is off anyway.
    busy: false,
    closed: readOnly,
    personal: code === 'personal',
    leftOnDevice: code === 'device' && joined,
    ...(shared && { shared }),
  })
  // The plan knows more about the campaign than the encounter's own record does.
  const refused = typeof plan === 'string' && !transfer.some(({ about }) => about === 'coins') ? [plan] : []
  // Gathers all reasons against a transfer in one list: readiness first, then the coin plan, then
  // the experience. The review and the bar get the same list, so they can't disagree.
  const missing = [
    ...transfer.map(missingInPlace),
    ...refused.map((text) => missingInPlace({ text, about: 'coins' })),
    ...(problem ? [missingXp(problem)] : []),
  ]
  // Gives access to the fields for validation, both before saving and before the transfer.
  const review = useRef<HTMLFieldSetElement>(null)
  const handOut = async () => {
    // Stops at a field with a fault, such as an item value that can't be read, before the DM is
    // asked anything.
    if (reportFault(review.current)) return
    const where =
      `The reviewed loot from “${encounter.name}” goes to the selected campaign inventories. ${leftOut}`.trimEnd()
    // An encounter without loot can be finished too, but the question then says plainly that
    // nobody gets anything.
    const question = hasLoot(encounter)
      ? { title: 'Transfer the reviewed loot?', body: where + xpNotice(read), confirmLabel: 'Transfer loot' }
      : { title: 'Finish without loot?', body: `Nobody gets coins or items.${xpNotice(read)}`, confirmLabel: 'Finish' }
    if (!(await askConfirm(question))) return
    // Sends the revision that this screen was showing, along with the experience if there is any.
    // A falsy answer ends it here, so neither the receipt nor the success message appears for an
    // award that didn't happen.
    if (!(await open.award(revision, input))) return
    onSaved()
    // It takes the place of everything that was on the screen, and of the pressed button.
    requestAnimationFrame(showAwardReceipt)
    void playSound('loot')
    const action = { label: 'View receipt', onClick: showAwardReceipt }
    toast.success(hasLoot(encounter) ? 'Loot awarded.' : 'Encounter finished.', { duration: 6000, action })
  }
  return (
    <>
      {/* All else about an encounter is saved on anybody's turn, so the screen itself doesn't say it. */}
      {isInReview && shared && <TurnNotice />}
      <fieldset ref={review} className="content award" disabled={isLocked}>
        {isInReview && isOpenHere && <FightWounds table={table} id={open.id} encounter={encounter} />}
        <section className="award-part" aria-labelledby="award-loot">
          <h3 id="award-loot" className="subheading flex items-center gap-2">
            <FantasyIcon ui="gift" size={24} className="fantasy-icon--plain" />
            {isInReview ? 'Review the loot award' : 'Assigned loot'}
          </h3>
          <p className="small hint">
            {isInReview
              ? 'Adjust the award and choose who receives each item. Save your review, then transfer once.'
              : 'Attach guaranteed items and optional weighted loot tables. Select a physical result or roll a saved table before concluding.'}
          </p>
          <LootList encounter={encounter} purses={purses} pool={pool} isInReview={isInReview} change={change} />
        </section>
        <CoinAward
          encounter={encounter}
          table={table}
          purses={purses}
          plan={plan}
          scope={code === 'device' ? `device:${getActiveCampaignId()}` : code}
          change={change}
        />
        {!isInReview && !isLocked && <LootTables open={open} tables={encounter.tables} />}
        {isInReview && (
          <>
            <EncounterXpAward encounter={encounter} table={table} mode={xpMode} choice={choice} onChange={setXp} />
            <TransferReview {...{ encounter, preview, missing, isElsewhere, onRename }} />
            {isOpenHere && <FallenTokens className="award-part" fight={saved} />}
          </>
        )}
      </fieldset>
      {isInReview && (
        <TransferBar
          encounter={encounter}
          preview={preview}
          missing={missing}
          leftOut={leftOut}
          isDirty={isDirty}
          isBusy={isBusy}
          onSave={async () => reportFault(review.current) || open.save()}
          onTransfer={() => void handOut()}
        />
      )}
    </>
  )
}

/** What is really given: a remainder may stay unawarded. */
function xpNotice({ input, plan }: ReturnType<typeof readXpChoice>): string {
  // Nothing is said about experience that isn't chosen or can't be worked out. The other texts
  // begin with a space because they are appended to a finished sentence.
  if (!input || !plan) return ''
  // Adds up the single gains instead of quoting the total they were split from: three shares of
  // 333 are announced as 999.
  const given = plan.shares.reduce((sum, { gain }) => sum + gain, 0)
  return input.unit === 'xp'
    ? ` ${formatCount(given)} XP goes to the chosen characters’ sheets.`
    : ' The chosen characters’ sheets each mark a milestone.'
}

type AwardedProps = LootTabProps & { award: NonNullable<EncounterDetail['award']>; table: CampaignTable }

function Awarded({ open, saved, award, table, xp, setXp }: AwardedProps) {
  // Works with the saved `body` and not with the `encounter` prop, so the receipt matches what was
  // stored.
  const { readOnly = false, xpMode = 'xp', body } = saved
  const isOpenHere = useIsCampaignOpen(saved.code)
  // True while the question is open, so a second press can't ask again.
  const [isAsking, setAsking] = useState(false)
  const choice = currentXpChoice(table, body, xpMode, xp)
  const { input } = readXpChoice(choice)
  const isXp = choice.unit === 'xp'
  // By the next evening, the sheets know better.
  const { endedAt: foughtAt = 0 } = body
  // Holds until a session ends after the fight did. With a fight that ended at 500, a session that
  // ended at 400 or is still running changes nothing, and one that ended at 600 makes it false. An
  // encounter without an end time never counts as tonight's.
  const isTonight = foughtAt > 0 && !table.journal.sessions.some(({ endedAt = 0 }) => endedAt > foughtAt)
  const give = async () => {
    if (!input || isAsking) return
    setAsking(true)
    const isSure = await askConfirm({
      title: isXp ? 'Award this XP?' : 'Mark this milestone?',
      body: `Each chosen character’s sheet records it once, and players read what it is for: “${encounterReason(input, body.name)}”.`,
      confirmLabel: isXp ? 'Award XP' : 'Mark milestone',
    })
    // Released whatever the answer was, so the DM can decline, change the choice and ask again.
    setAsking(false)
    if (isSure) await open.awardXp(input)
  }
  return (
    <AwardReceipt saved={saved} award={award}>
      {isOpenHere && !readOnly && isTonight && <FightWounds table={table} id={open.id} encounter={body} />}
      {isOpenHere && <FallenTokens className="award-part" fight={saved} />}
      {!award.xp && !readOnly && (
        <div className="award-late">
          <EncounterXpAward encounter={body} table={table} mode={xpMode} choice={choice} onChange={setXp} />
          {choice.unit !== 'none' && (
            <Button disabled={!input || open.isBusy} onClick={() => void give()}>
              {isXp ? 'Award XP' : 'Mark milestone'}
            </Button>
          )}
        </div>
      )}
      <LootSummary open={open} saved={saved} />
    </AwardReceipt>
  )
}
