/*
 * Shows what an encounter's loot became once it was awarded, and offers a line about it for the
 * party journal. The receipt is drawn from the stored award together with the encounter's body and
 * purses, and its own code writes nothing. The summary takes its text from
 * encounterLootJournalNote, looks in the journal for an entry made from the same receipt, and
 * writes through open.publishLootSummary after a confirmation. Both parts ask whether the
 * encounter's campaign is the open one, because their links and the journal belong to that
 * campaign. showAwardReceipt reaches the receipt by its DOM id alone, so it has an effect only
 * while the receipt is on the page.
 */
import { removedPurse } from '#model/records/characters/purse.ts'
import { type ReactNode, useState } from 'react'
import type { EncounterDetail } from '#contract/encounters/encounter-requests.ts'
import type { OpenEncounter } from '#ledger/encounters/use-open-encounter.ts'
import { useLedgerValue, useRoomLink } from '#ledger/use-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCoins, formatCopper } from '#model/base/money/money-text.ts'
import type { EncounterAward } from '#model/records/encounters/kept-encounter.ts'
import { encounterLootJournalNote } from '#model/rules/encounters/loot-journal-note.ts'
import { leftoverRuleLabel } from '#model/rules/splits/split-text.ts'
import { ShutOutPlayers } from '#party/characters/shut-out-players.tsx'
import { askConfirm } from '#platform/dialogs.ts'
import { formatDay, formatMoment } from '#platform/format-moment.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { journalEntryHref } from '#shell/links/journal-anchors.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FormEntry } from '../form-entry.tsx'
import { useIsCampaignOpen } from '../use-is-campaign-open.ts'
import { XpAwardReceiptView } from './encounter-xp-award.tsx'
import { CountedLoot } from './transfer.tsx'

/**
 * Shared by the section and by the function that looks it up. Two receipts on one page would share
 * this id, and the lookup would find the first of them.
 */
const receiptId = 'award-receipt'

/**
 * Brings the receipt into view and moves keyboard and screen reader focus to it. The section can
 * take that focus because it has a tabIndex of -1. With no receipt on the page, both optional
 * calls are skipped.
 */
export function showAwardReceipt(): void {
  const receipt = document.getElementById(receiptId)
  receipt?.scrollIntoView()
  // The scrolling is already done, so preventScroll keeps the browser from moving the page a
  // second time when focus lands.
  receipt?.focus({ preventScroll: true })
}

/**
 * The award holds what was settled when the loot was handed out: coin shares, leftover and
 * experience. The item lines, and coins that went to a single purse, are read from the saved
 * encounter's body instead.
 */
interface AwardReceiptProps {
  saved: EncounterDetail
  award: EncounterAward
  /** What can still follow: experience, and a line in the journal. */
  children?: ReactNode
}

/** What was handed out, and to whom. */
export function AwardReceipt({ saved: { code, body, purses }, award, children }: AwardReceiptProps) {
  // Decides whether the ledger, report and pool links and ShutOutPlayers appear. Otherwise a hint
  // to resume the campaign takes the place of the links, while the receipt itself stays readable.
  const isCampaignOpen = useIsCampaignOpen(code)
  // When coinShares is there, the split is listed and body.coins is ignored; without it,
  // body.coins is shown as paid to body.coinPurseId, if it is worth more than zero. poolFundId
  // changes the label of the items section and adds the pool link, but where an item went is told
  // by its own line.pool.
  const { at, coinShares, coinRemainder, poolFundId, xp } = award
  // A purse can be gone by the time the receipt is read, so an id that finds none gets the text of
  // removedPurse instead of an empty name.
  const nameOf = (purseId: string) => purses.find(({ id }) => id === purseId)?.name ?? removedPurse
  // The leftover is kept apart from the shares, so both must be added for the heading: three
  // shares of 333 copper and a leftover of 1 make 1000. Without the last entry the heading would
  // fall short of what was awarded.
  const shared = [...(coinShares ?? []), ...(coinRemainder ? [coinRemainder] : [])]
  return (
    <div className="content award award--done">
      <section id={receiptId} tabIndex={-1} className="sheet award-receipt" data-tone="paper" aria-labelledby="awarded">
        <h3 id="awarded" className="subheading">
          Confirmed award receipt
        </h3>
        <p className="small">
          Awarded {formatMoment(at)}. This encounter is locked against a second award. What was taken back or given on
          since is in the ledger.
        </p>
        {coinShares && (
          <section aria-label="Coins split evenly">
            <h4 className="caps">
              Coins · split evenly · {formatCopper(shared.reduce((sum, { copper }) => sum + copper, 0))}
            </h4>
            <ul className="lines">
              {coinShares.map(({ purseId, copper }) => (
                <li key={purseId}>
                  {nameOf(purseId)} <strong className="figure">{formatCopper(copper)}</strong>
                </li>
              ))}
              {coinRemainder && (
                <li>
                  Leftover → {nameOf(coinRemainder.purseId)} ({leftoverRuleLabel(coinRemainder.rule)} rule)
                  <strong className="figure">{formatCopper(coinRemainder.copper)}</strong>
                </li>
              )}
            </ul>
          </section>
        )}
        {!coinShares && coinsToCopper(body.coins) > 0 && (
          <section aria-label="Coins awarded">
            <h4 className="caps">Coins</h4>
            <ul className="lines">
              <li>
                {nameOf(body.coinPurseId)} <strong className="figure">{formatCoins(body.coins)}</strong>
              </li>
            </ul>
          </section>
        )}
        {body.loot.length > 0 && (
          <section aria-label={poolFundId ? 'Items sent to the treasure pool' : 'Items awarded'}>
            <h4 className="caps">Items</h4>
            <ul className="lines">
              {body.loot.map((line) => (
                <li key={line.id}>
                  <CountedLoot line={line} />
                  <span>→ {line.pool ? 'Treasure pool' : nameOf(line.purseId)}</span>
                </li>
              ))}
            </ul>
            {poolFundId && isCampaignOpen && <ArrowLink href="/party?section=pool">Open the treasure pool</ArrowLink>}
          </section>
        )}
        {xp && <XpAwardReceiptView receipt={xp} nameOf={nameOf} />}
        {xp && isCampaignOpen && <ShutOutPlayers />}
        {isCampaignOpen ? (
          <p className="flex flex-wrap gap-x-4">
            <TextLink href="/party?section=funds">Open campaign inventories &amp; ledger</TextLink>
            <TextLink href="/features/reports">Open campaign reports</TextLink>
          </p>
        ) : (
          <p className="small">
            Resume this encounter’s campaign to view its inventories, ledger and journal together.
          </p>
        )}
      </section>
      {children}
    </div>
  )
}

/** Offers the party a line in the journal that gives nothing away. */
export function LootSummary({ open, saved }: { open: OpenEncounter; saved: EncounterDetail }) {
  // Takes just the two lists the summary needs. While there is no ledger value, the check below
  // draws nothing.
  const journal = useLedgerValue(({ journal: { entries, sessions } }) => ({ entries, sessions }))
  const isCampaignOpen = useIsCampaignOpen(saved.code)
  const { joined } = useRoomLink()
  const [sessionId, setSessionId] = useState('')
  const note = encounterLootJournalNote(saved)
  // Stays below the hooks, since React needs the same hooks to run in each render. No note means
  // there is nothing to publish, so the whole fold is left out.
  if (!note || !journal) return null
  // An entry counts as this award's summary when its provenance names the same receipt, whatever
  // its title or text says. Finding one replaces the button with a link to that entry.
  const told = journal.entries?.find(({ provenance }) => provenance?.receiptId === note.receiptId)
  // Any one of three reasons turns the session select and the button off: the summary exists
  // already, the encounter is read-only, or another campaign is open.
  const isOff = told !== undefined || saved.readOnly === true || !isCampaignOpen
  // Waits for the answer before anything is written, so declining leaves the journal as it was.
  // Just the chosen session id is handed on, not the previewed title or text.
  const publish = async () => {
    const title = 'Add this preview to the party journal?'
    const body = 'Party readers will be able to see it.'
    if (await askConfirm({ title, body, confirmLabel: 'Add to party journal' }))
      await open.publishLootSummary(sessionId)
  }
  return (
    <Disclosure variant="inline" className="encounter-fold" summary="Add a party journal summary">
      <div className="award-stack">
        <p className="small hint">
          This publishes only the preview below to party readers. Recipient names, item names, values and DM notes stay
          where only those who may read them do.
        </p>
        <blockquote className="slip small whitespace-pre-line" data-tone="paper">
          <strong>{note.title}</strong>
          {`\n${note.text}`}
        </blockquote>
        <FormEntry label="Link to session (optional)">
          <Select
            disabled={isOff}
            none="No session association"
            options={(isCampaignOpen ? journal.sessions : []).map(({ id, name, startedAt }) => ({
              value: id,
              label: `${name} · ${formatDay(startedAt)}`,
            }))}
            value={sessionId}
            onChange={setSessionId}
          />
        </FormEntry>
        {told ? (
          <p className="small">
            This receipt already has a journal summary.{joined && ' Check sync status for any pending save.'}{' '}
            <ArrowLink href={journalEntryHref(told.id)}>Open campaign journal</ArrowLink>
          </p>
        ) : (
          <Button
            variant="secondary"
            className="justify-self-start"
            disabled={isOff || open.isBusy}
            onClick={() => void publish()}
          >
            Add reviewed summary to party journal
          </Button>
        )}
      </div>
    </Disclosure>
  )
}
