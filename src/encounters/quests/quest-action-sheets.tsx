/*
 * Three dialogs let the DM close or reopen a quest, add an entry to its chronicle, or link a
 * receipt for a reward that was paid. Each sends one command that carries the quest's revision
 * through `useQuestCommand`, and closes after it only if `run` reports success, so a failed
 * attempt leaves the dialog open. The first two keep what is typed in a draft, which they discard
 * on success or on Cancel. The third has no draft: it gathers receipts from the ledger and the
 * journal and offers those not yet linked.
 */
import { removedPurse } from '#model/records/characters/purse.ts'
import { useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useQuestCommand } from '#shell/use-quest-command.ts'
import { derivedId } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Quest } from '#model/records/quests/quest.ts'
import { toldSummary } from '#model/rules/ledger/told-summary.ts'
import { isStanding } from '#model/rules/ledger/voided-line.ts'
import { isQuestShared } from '#model/rules/quests/quest-lists.ts'
import { awardReceiptId, type ReceiptLink, receiptKey } from '#model/rules/quests/quest-receipt.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft, useTextDraft } from '#shell/drafts/use-draft.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { RadioRow } from '#ui/controls/radio-row.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'

interface SheetProps {
  quest: Quest
  /**
   * Takes the sheet away and nothing more. Dismissing a dialog calls this alone, so a draft is
   * discarded only where `end` runs.
   */
  close: () => void
}

/**
 * The keys are also the values that go out as the command's `status`, so renaming one changes what
 * is sent and not just what is shown.
 */
const outcomes = {
  completed: {
    label: 'Completed',
    hint: 'Moves to Done for everyone who knows it.',
    confirm: 'Mark completed',
    text: 'Quest completed.',
  },
  failed: {
    label: 'Failed',
    hint: 'Moves to Failed. Players still see what happened.',
    confirm: 'Mark failed',
    text: 'Quest marked failed.',
  },
} as const

/** Closes a quest that is played, or takes up a closed one again. */
export function QuestCloseSheet({ quest, close }: SheetProps) {
  const { id: questId, revision, renownRewards = [], renownAppliedAt } = quest
  // Held from the first render on. The quest's status changes once the command has gone through,
  // and without this the open sheet would turn from closing to reopening before it disappears.
  const [isClosing] = useState(quest.status === 'active')
  const [outcome, setOutcome] = useState<keyof typeof outcomes>('completed')
  // Closing and reopening have a form name each, so words written for one don't turn up in the
  // other.
  const edit = useTextDraft({ form: `quest-${isClosing ? 'end' : 'return'}/${questId}`, subject: 'quest' })
  const { text } = edit
  const [message, setMessage] = useState(false)
  // When reopening, `outcome` still holds its starting value `completed`, so it must not be used
  // as the status there.
  const status = isClosing ? outcome : 'active'
  // The key covers what the DM can change here and the revision. The same command tried again thus
  // keeps its id, while an edited one counts as another.
  const { commandId } = useCommandId(JSON.stringify([status, text, message, revision]))
  const { busy, run } = useQuestCommand()
  const { confirm, text: done } = isClosing ? outcomes[outcome] : { confirm: 'Reopen quest', text: 'Quest reopened.' }
  // Counts the rewards that completing would still apply. Two rewards never applied give 2,
  // choosing Failed gives 0, and a quest whose `renownAppliedAt` is set gives 0 even when it was
  // reopened and is completed again.
  const renown = outcome === 'completed' && renownAppliedAt === undefined ? renownRewards.length : 0
  const words = text.trim()
  // The draft goes first and then the sheet. This runs on Cancel and after a successful command,
  // not when the dialog is merely dismissed.
  const end = () => {
    edit.discard()
    close()
  }

  return (
    <ThemedDialog open onOpenChange={close} title={isClosing ? 'Close this quest' : 'Reopen this quest?'}>
      <div className="grid gap-3">
        {isClosing && (
          <div role="radiogroup" aria-label="Outcome">
            {(['completed', 'failed'] as const).map((value) => (
              <RadioRow
                key={value}
                name="quest-outcome"
                label={outcomes[value].label}
                hint={outcomes[value].hint}
                checked={outcome === value}
                onChoose={() => setOutcome(value)}
              />
            ))}
          </div>
        )}
        <LongTextField
          label={isClosing ? 'Closing entry (shared with players)' : 'Why it reopens (shared with players)'}
          maxLength={1000}
          value={text}
          onChange={edit.write}
        />
        {isQuestShared(quest) && (
          <CheckboxRow label="Also message the players who know it" checked={message} onChange={setMessage} />
        )}
        {isClosing && (
          <p className="small hint">
            Closing pays nothing. Pay the reward with <AppLink href="/party?action=add">Add loot</AppLink> or an
            encounter award, then link the receipt.
          </p>
        )}
        {isClosing && renown > 0 && (
          <p className="small">
            Completing applies this quest's {renown === 1 ? 'renown reward' : `${renown} renown rewards`} now, with the
            Favor the gains earn.
          </p>
        )}
        {!isClosing && renownAppliedAt !== undefined && renownRewards.length > 0 && (
          <p className="small">
            The renown and Favor that it brought stay. Change them on{' '}
            <AppLink href="/features/factions">Factions</AppLink>.
          </p>
        )}
      </div>
      <DialogFoot>
        <DraftNotice of={edit} />
        <Button variant="secondary" onClick={end}>
          Cancel
        </Button>
        <Button
          disabled={busy}
          onClick={async () => {
            // Fields without content are left out rather than sent empty: spreading `''` or
            // `false` adds nothing. A text of blanks only is trimmed to `''` and so isn't sent
            // either.
            const told = { ...(words && { text: words }), ...(message && { message }) }
            if (await run({ id: commandId, kind: 'quest-close', questId, revision, status, ...told }, done)) end()
          }}
        >
          {confirm}
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}

/**
 * Unlike the closing text, the entry is required: the button stays disabled while the trimmed text
 * is empty.
 */
export function QuestChronicleEntrySheet({ quest, close }: SheetProps) {
  const { id: questId, revision } = quest
  const isKnown = isQuestShared(quest)
  const edit = useDraft({
    form: `quest-entry/${questId}`,
    subject: 'chronicle entry',
    // A new entry starts as shared only if the quest itself is shared. For a quest that players
    // don't know it starts as a DM-only line.
    blank: () => ({ text: '', shared: isKnown, message: false }),
  })
  const { text, shared, message } = edit.draft
  const { commandId } = useCommandId(JSON.stringify([text, shared, message, revision]))
  const { busy, run } = useQuestCommand()
  const words = text.trim()
  // A message needs both an entry that players may read and players who know the quest. The tick
  // for it is shown only then.
  const canTell = shared && isKnown
  const end = () => {
    edit.discard()
    close()
  }

  return (
    <ThemedDialog open onOpenChange={close} title="Add a chronicle entry">
      <div className="grid gap-3">
        <LongTextField label="Entry" data-autofocus maxLength={1000} {...edit.field('text')} />
        <SwitchRow
          label="Shared with players"
          hint={shared ? 'Players who know the quest read it.' : 'A DM-only line; never sent to players.'}
          {...edit.tick('shared')}
        />
        {canTell && <CheckboxRow label="Also message them" {...edit.tick('message')} />}
        <p className="small hint">Stamped with the current session and campaign day.</p>
      </div>
      <DialogFoot>
        <DraftNotice of={edit} />
        <Button variant="secondary" onClick={end}>
          Cancel
        </Button>
        <Button
          disabled={busy || !words}
          onClick={async () => {
            // The tick stays in the draft when its row is hidden. If the DM ticks it and then
            // turns sharing off, `message` is still true, so `canTell` has to be asked again
            // before sending.
            const told = canTell && message ? { message } : {}
            const command = {
              id: commandId,
              kind: 'quest-log',
              questId,
              revision,
              text: words,
              shared,
              ...told,
            } as const
            if (await run(command, shared ? 'Entry added.' : 'DM note added.')) end()
          }}
        >
          Add entry
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}

/**
 * The limit is applied after sorting and after the linked receipts were taken out, so those
 * already linked use up none of the 60 places.
 */
const mostReceipts = 60

/**
 * A link names a receipt by kind and id. The label and the time are added for display and order
 * here and aren't part of the command.
 */
interface Receipt extends ReceiptLink {
  label: string
  /**
   * Larger means later; the list is sorted by it in descending order.
   */
  at: number
}

/** What was paid in the open campaign, the latest first. */
function receiptsIn({ purses, ledger, journal }: CampaignTable): Receipt[] {
  // Ledger lines that belong to one award are gathered under its id and become a single receipt. A
  // line without an award id becomes a receipt of its own.
  const awards = new Map<string, LedgerLine[]>()
  const lines: Receipt[] = []
  // Only lines that still stand count, so a voided payment is neither offered nor added to an
  // award's sum.
  for (const line of ledger.filter((each) => isStanding(ledger, each))) {
    const { id, at, summary, copper, purseId } = line
    const award = awardReceiptId(line)
    if (award === undefined) {
      // The purse may be gone while its ledger lines remain, so a fixed text takes the place of
      // its name.
      const who = findById(purses, purseId)?.name ?? removedPurse
      lines.push({ kind: 'ledger', id, at, label: `${who} · ${toldSummary(summary)} · ${formatCopper(copper)}` })
    } else awards.set(award, [...(awards.get(award) ?? []), line])
  }
  // Two fights may have one name: what they gave tells them apart.
  const given = Array.from(awards, ([id, of]): Receipt => {
    // Cuts everything up to the first colon: "Ambush: 2 potions" becomes "2 potions", "A: B: C"
    // becomes "B: C", and a summary without a colon stays whole. The set drops repeats, as when
    // several lines of an award say the same, and at most three different texts are kept.
    const what = [...new Set(of.map(({ summary }) => summary.replace(/^[^:]*: */, '')))].slice(0, 3)
    // Negative amounts count as nothing instead of lowering the sum: 500, -200 and 300 give 800.
    const coins = of.reduce((sum, { copper }) => sum + Math.max(0, copper), 0)
    // Without coins the last entry is `false`, which the filter removes together with empty texts,
    // so no separator is left dangling.
    const label = ['Encounter award', ...what, coins > 0 && formatCopper(coins)].filter(Boolean).join(' · ')
    // The award takes the time of its first line in ledger order. The fallback 0 serves the type
    // only, since a group is created with a line in it.
    return { kind: 'encounter-award', id, at: of[0]?.at ?? 0, label }
  })
  // Journal events without a loot resolution yield an empty array and disappear. The id is that of
  // the resolution, not of the event.
  const pools = journal.events.flatMap(({ at, summary, lootResolution }): Receipt[] =>
    lootResolution ? [{ kind: 'loot-resolution', id: lootResolution.id, at, label: `Treasure pool · ${summary}` }] : [],
  )
  // The sort is stable, so at equal times awards come before treasure pools, and pools before
  // single lines.
  return [...given, ...pools, ...lines].toSorted((a, b) => b.at - a.at)
}

export function QuestReceiptSheet({ table, quest, close }: SheetProps & { table: CampaignTable }) {
  const { id: questId, revision, rewardLinks } = quest
  const { busy, run } = useQuestCommand()
  // Both sides are compared through `receiptKey`, because a stored link and a fresh receipt are
  // different objects. A receipt whose link is removed is offered again at the next render.
  const linked = new Set(rewardLinks.map(receiptKey))
  const offered = receiptsIn(table)
    .filter((receipt) => !linked.has(receiptKey(receipt)))
    .slice(0, mostReceipts)

  return (
    <ThemedDialog open onOpenChange={close} title="Link a receipt">
      <p className="small hint">Linking shows players what was paid. It never pays, moves or refunds anything.</p>
      {offered.length === 0 && (
        <p className="py-3">No receipts this session yet. Pay the reward first, then link it here.</p>
      )}
      <p className="small hint">
        Items that you added by hand have no receipt
        {Boolean(table.journal.reports?.length) && ', and sessions that have ended keep theirs in their reports'}. Such
        a reward can’t be linked here, and needn’t be paid again.
      </p>
      <ul className="lines">
        {offered.map(({ kind, id, label }) => (
          <li key={receiptKey({ kind, id })}>
            <span className="small">{label}</span>
            <Button
              variant="ghost"
              aria-label={`Link ${label}`}
              disabled={busy}
              onClick={async () => {
                // The revision makes it another command after the receipt was unlinked.
                const commandId = derivedId(questId, `:link:${kind}:${id}:${revision}`)
                // Only kind and id go out; the label shown in the list stays here.
                const command = { kind: 'quest-link-reward', questId, revision, link: { kind, id } } as const
                if (await run({ id: commandId, ...command }, 'Receipt linked.')) close()
              }}
            >
              Link
            </Button>
          </li>
        ))}
      </ul>
    </ThemedDialog>
  )
}
