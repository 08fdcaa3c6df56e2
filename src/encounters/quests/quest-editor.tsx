/*
 * Lets the DM write a quest and run it from one screen. The written fields live in a draft from
 * `useQuestDraft`, which `save` sends as a whole; renown rewards have a state and a save of their
 * own. Actions on a stored quest, such as closing, revealing or linking, open one sheet at a time
 * or send their own command with the quest's revision. Steps that build on the stored quest save
 * first what was typed: revealing a draft saves the fields, and closing saves the renown. Without
 * a quest only the fields, objectives, reward text and notes are shown.
 */
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { Bell, Lock, Plus, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { tellApart } from '#model/base/tell-apart.ts'
import { toast } from '#platform/toasts.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { useQuestCommand } from '#shell/use-quest-command.ts'
import { derivedId } from '#model/base/derived-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Quest, QuestBody, QuestRewardLink } from '#model/records/quests/quest.ts'
import { placedPeople } from '#model/rules/npcs/placed-people.ts'
import { questAudienceLabel } from '#model/rules/quests/quest-labels.ts'
import { isQuestShared, questBucket } from '#model/rules/quests/quest-lists.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { FootBar } from '#shell/frame/foot-bar.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { Button } from '#ui/controls/button.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { ConfirmDialog } from '#ui/dialogs/confirm-dialog.tsx'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { PinSelect, PlaceSelect, withFirst } from './quest-choices.tsx'
import { QuestObjectives } from './quest-objectives.tsx'
import { changedElsewhere, QuestRenownEditor, QuestRenownOffer, useQuestRenown } from './quest-renown.tsx'
import { QuestRevealSheet } from './quest-reveal-sheet.tsx'
import { QuestChronicleEntrySheet, QuestCloseSheet, QuestReceiptSheet } from './quest-action-sheets.tsx'
import { PartHead, QuestChronicle } from './quest-views.tsx'
import { useQuestDraft } from './use-quest-draft.ts'

/** It works out what a player may see, which takes more of the program than all the rest. */
const QuestPlayerPreview = lazyPart(
  async () => (await import('./quest-player-preview.tsx')).QuestPlayerPreview,
  'Loading…',
)

/**
 * The keys are buckets from `questBucket`, not the quest's `status`: a draft that nobody knows has
 * the status `active` too, yet it has to read "Draft".
 */
const statusLabels = { play: 'In play', drafts: 'Draft', done: 'Done', failed: 'Failed', archived: 'Archived' } as const

interface QuestEditorProps {
  table: CampaignTable
  /** None for one that is yet to be written. */
  quest?: Quest | undefined
  /**
   * Receives the id of the saved quest, also for a new one that the `quest` property doesn't show
   * yet.
   */
  onSaved?: (questId: string) => void
  onCancel?: () => void
  onDeleted?: () => void
  /** Back to the list, where it lies under the editor. */
  onBack?: () => void
  giverNpcId?: string
}

/**
 * One state holds the open sheet, so two can't be open at once. Each is rendered only while a
 * quest exists.
 */
type Sheet = 'preview' | 'reveal' | 'close' | 'receipt' | 'entry' | 'delete'

/** Where the DM writes a quest, and plays it. */
export function QuestEditor({ table, quest, onSaved, onCancel, onDeleted, onBack, giverNpcId }: QuestEditorProps) {
  const edit = useQuestDraft(table, quest, giverNpcId)
  const { draft, isDirty, isClashing, change, tidy, settle } = edit
  // Kept apart from `draft`, so `isDirty` says nothing about it and the Save button in the foot
  // doesn't send it. That is why the button for closing asks `renown.edit.isDirty` separately.
  const renown = useQuestRenown(table, quest)
  const { busy, run } = useQuestCommand()
  // The id belongs to this content at this revision: pressing Save again after a failure repeats
  // the same command, while an edit makes it a different one.
  const { commandId, renew } = useCommandId(JSON.stringify([draft, quest?.revision]))
  const [sheet, setSheet] = useState<Sheet>()
  const closeSheet = () => setSheet(undefined)
  const seat = useSeat()
  const shared = quest !== undefined && isQuestShared(quest)
  // A name of blanks only counts as missing. This guards both buttons in the foot; the plain Save
  // is also disabled for a stored quest without edits.
  const isSavable = !busy && draft.title.trim() !== ''
  // Only a quest in play scrolls to its objectives. A draft, a closed quest or a new one opens at
  // the top.
  const objectives = useObjectivesInView(quest !== undefined && questBucket(quest) === 'play')

  // Gives true only when the quest has been stored. `saveAndReveal` relies on that to stop after a
  // clash or a failed command.
  const save = async (): Promise<boolean> => {
    // Someone else changed the quest in the meantime. Saving stops before the draft is touched, so
    // the typed text stays.
    if (isClashing) {
      toast.error(changedElsewhere)
      return false
    }
    // The same tidied body is sent and then handed to `settle`, so the draft is settled on exactly
    // what was stored.
    const body = tidy()
    // For a new quest this id serves twice: it names the command, and below it is handed on as the
    // id of the quest.
    const id = commandId
    const text = !quest
      ? 'Quest drafted. Only you can see it.'
      : shared
        ? 'Quest saved. Players who know it see the change.'
        : 'Draft saved.'
    // Null in both places marks a quest that has no id and no revision yet. The fields are present
    // either way, never left out.
    const target = { questId: quest?.id ?? null, revision: quest?.revision ?? null }
    // The order matters. On failure the draft stays unsettled and the id unchanged, so the DM can
    // press Save again. Only after success is the draft settled and a new id taken for the next
    // save.
    if (!(await run({ id, kind: 'quest-save', ...target, quest: body }, text))) return false
    settle(body)
    renew()
    // The `quest` property is still empty after a first save, so the id comes from the command.
    // The desk uses it to go from `new` to the stored quest.
    onSaved?.(quest?.id ?? id)
    return true
  }
  /** Players are told of what stands here, not of what was saved last. */
  const saveAndReveal = async () => {
    // Without edits the sheet opens at once; with edits it opens only if saving worked. For a
    // shared quest the button in the head, "Who knows…", goes straight to the sheet without
    // saving, while the one in the foot takes this path.
    if (!isDirty || (await save())) setSheet('reveal')
  }

  return (
    <section className="quest-edit parts" aria-label={quest ? `Edit ${quest.title}` : 'New quest'}>
      <header className="quest-edit-head">
        <div className="quest-at">
          {onBack && (
            <LinkButton className="quest-back" aria-label="← Quests" onClick={onBack}>
              <span className="arrow arrow--back">←</span> Quests
            </LinkButton>
          )}
          <h2 className="heading">{quest?.title ?? 'New quest'}</h2>
        </div>
        {quest && (
          <>
            <p className="quest-tags">
              {quest.main && <Badge tone="role">Main</Badge>}
              <Badge>{questAudienceLabel(table, quest, seat)}</Badge>
              <Badge>{statusLabels[questBucket(quest)]}</Badge>
            </p>
            <div className="quest-acts">
              <Button variant="ghost" onClick={() => setSheet('preview')}>
                View as player
              </Button>
              <Button variant="secondary" onClick={() => (shared ? setSheet('reveal') : void saveAndReveal())}>
                {shared ? 'Who knows…' : 'Reveal…'}
              </Button>
              <Button
                variant="secondary"
                onClick={async () => {
                  // Completing it applies what is saved, once and for all.
                  if (quest.status !== 'active' || !renown.edit.isDirty || (await renown.save())) setSheet('close')
                }}
              >
                {quest.status === 'active' ? 'Close quest…' : 'Reopen…'}
              </Button>
            </div>
          </>
        )}
      </header>

      <WrittenFields table={table} isNew={!quest} draft={draft} change={change} />
      <div className="parts">
        <div ref={objectives} className="quest-objectives">
          <QuestObjectives table={table} quest={quest} draft={draft} isDirty={isDirty} change={change} />
        </div>
        <div className="grid gap-2">
          <TextField
            label="Promised reward (players read this)"
            hint={
              <>
                Writing a reward moves no money. Pay it with Encounters <span className="arrow">→</span> Loot &amp;
                rewards or <AppLink href="/party?action=add">Add loot</AppLink>, then link the receipt here.
              </>
            }
            maxLength={300}
            value={draft.rewardText ?? ''}
            onChange={(rewardText) => change({ rewardText: rewardText || undefined })}
          />
          {quest && (
            <div className="quest-linked">
              {quest.rewardLinks.map((link) => (
                <span key={`${link.kind}:${link.id}`} className="quest-link">
                  <Badge>Linked: {link.label ?? link.id}</Badge>
                  <QuestUnlinkButton quest={quest} link={link} />
                </span>
              ))}
              <Button variant="secondary" onClick={() => setSheet('receipt')}>
                Link a receipt
              </Button>
            </div>
          )}
        </div>
        {quest && <QuestRenownOffer table={table} quest={quest} />}
        {quest && <QuestRenownEditor table={table} quest={quest} renown={renown} />}
        <div className="quest-secret">
          <p className="small hint">
            <Lock className="ico" aria-hidden /> DM notes · never sent to players
          </p>
          <TextArea
            aria-label="DM notes"
            maxLength={4000}
            value={draft.dmNotes ?? ''}
            onChange={(dmNotes) => change({ dmNotes: dmNotes || undefined })}
          />
        </div>
        {quest && (
          <section aria-label="Chronicle">
            <PartHead
              aside={
                <LinkButton onClick={() => setSheet('entry')}>
                  <Plus className="ico" aria-hidden />
                  Add entry
                </LinkButton>
              }
            >
              Chronicle
            </PartHead>
            <QuestChronicle quest={quest} table={table} dm />
          </section>
        )}
      </div>

      <FootBar label="Quest" className="quest-foot">
        <DraftNotice of={edit} clash={changedElsewhere} />
        {onCancel && (
          <Button variant="ghost" onClick={onCancel}>
            Cancel
          </Button>
        )}
        {quest && !shared && quest.revealedAt === undefined && (
          <Button variant="ghost" onClick={() => setSheet('delete')}>
            Delete draft
          </Button>
        )}
        {quest && (shared || quest.revealedAt !== undefined) && <QuestArchiveButton quest={quest} />}
        <Button
          className="ml-auto"
          variant={isDirty || !quest ? 'primary' : 'secondary'}
          disabled={!isSavable || (quest !== undefined && !isDirty)}
          onClick={() => void save()}
        >
          {quest ? 'Save' : 'Save draft'}
        </Button>
        {quest && (
          <Button variant="secondary" disabled={!isSavable} onClick={() => void saveAndReveal()}>
            <Bell className="ico" aria-hidden />
            {shared ? 'Save & tell players…' : 'Save & reveal…'}
          </Button>
        )}
      </FootBar>

      {quest && sheet === 'reveal' && <QuestRevealSheet table={table} quest={quest} close={closeSheet} />}
      {quest && sheet === 'close' && <QuestCloseSheet quest={quest} close={closeSheet} />}
      {quest && sheet === 'receipt' && <QuestReceiptSheet table={table} quest={quest} close={closeSheet} />}
      {quest && sheet === 'entry' && <QuestChronicleEntrySheet quest={quest} close={closeSheet} />}
      {quest && sheet === 'preview' && (
        <ThemedDialog open onOpenChange={closeSheet} title="What players see">
          {isDirty && <p className="small hint pb-2">Without your edits, which aren’t saved yet.</p>}
          <QuestPlayerPreview table={table} quest={quest} />
        </ThemedDialog>
      )}
      {quest && sheet === 'delete' && <QuestDeleteDialog quest={quest} close={closeSheet} onDeleted={onDeleted} />}
    </section>
  )
}

/** At the table there are seconds: where a quest in play doesn't begin with its objectives, it opens at them. */
function useObjectivesInView(isPlayed: boolean) {
  const ref = useRef<HTMLDivElement>(null)
  // Keeps the answer from the first render. If a draft is revealed while it is open, it becomes a
  // quest in play, and the page would otherwise jump under the DM's hands.
  const [wasPlayed] = useState(isPlayed)
  useEffect(() => {
    // With nothing scheduled there is nothing to clean up.
    if (!wasPlayed) return undefined
    // Whoever comes by a link is first taken to the top.
    const frame = requestAnimationFrame(() => {
      // Read inside the frame and not before, so the position is measured after the jump to the
      // top. The element may be missing by then, hence the check.
      const part = ref.current
      // Scrolls only if the objectives begin in the lower half of the window or below it. At a
      // height of 800, a top edge at 500 scrolls and one at 300 stays.
      if (part && part.getBoundingClientRect().top > window.innerHeight / 2) part.scrollIntoView({ block: 'start' })
    })
    // If the editor goes away before the frame comes, the scrolling is called off.
    return () => cancelAnimationFrame(frame)
  }, [wasPlayed])
  return ref
}

type WrittenFieldsProps = {
  table: CampaignTable
  isNew: boolean
  draft: QuestBody
  /**
   * Takes only the fields that changed, not a whole quest. An undefined value clears an optional
   * field.
   */
  change: (part: Partial<QuestBody>) => void
}

/**
 * Keeps no state: values come from the draft and edits go back through `change`. The place and the
 * pin show only the first entry of their lists, and `withFirst` keeps the others, so choosing here
 * doesn't lose what was added on the map. Clearing the place of a quest with Coast and Hills
 * leaves Hills, which then shows as chosen.
 */
function WrittenFields({ table, isNew, draft, change }: WrittenFieldsProps) {
  // Ties a text input to the draft field of the given name, for its value and its changes alike.
  // The name and the summary use it; the other fields need a conversion and are wired by hand.
  const { field } = inputsFor(draft, change)
  return (
    <div className="parts gap-4">
      <TextField label="Quest name" data-autofocus={isNew || undefined} maxLength={100} {...field('title')} />
      <SwitchRow
        label="Main quest"
        hint="Listed first for everyone who can see it."
        checked={draft.main ?? false}
        onChange={(main) => change({ main })}
      />
      <SelectField
        label="Given by"
        none="Nobody in particular"
        options={tellApart(placedPeople(table)).map(({ id, name, visible }) => ({
          value: id,
          label: `${name}${!visible ? ' (hidden from players)' : ''}`,
        }))}
        value={draft.giverNpcId}
        onChange={(value) => change({ giverNpcId: value || undefined })}
      />
      <FormField label="Where" hint="Players see this place only if they can see the quest.">
        <PlaceSelect
          table={table}
          value={draft.locationIds[0]}
          onChange={(id) => change({ locationIds: withFirst(draft.locationIds, id, (other) => other === id) })}
        />
      </FormField>
      <PinSelect
        table={table}
        value={draft.markers[0]}
        label="Map pin"
        hint="Its quest marker shows beside that pin. Add more pins and radius areas from the map's Quests tool."
        onChange={(pin) =>
          change({
            markers: withFirst(
              draft.markers,
              pin,
              ({ mapId, markerId }) => mapId === pin?.mapId && markerId === pin.markerId,
            ),
          })
        }
      />
      <LongTextField label="What the players read" rows={6} maxLength={2000} {...field('summary')} />
    </div>
  )
}

/**
 * Unlinking uses the same command as linking, with `remove` set. It takes away the link and leaves
 * the payment as it was.
 */
function QuestUnlinkButton({ quest, link }: { quest: Quest; link: QuestRewardLink }) {
  const { busy, run } = useQuestCommand()
  // The revision goes into the command's id as well. A second press at the same revision repeats
  // the same command, while unlinking again after a new link gets a new id.
  const { id: questId, revision } = quest
  // The label serves the button's name only; kind and id are enough to find the link.
  const { kind, id } = link
  const command = { kind: 'quest-link-reward', questId, revision, link: { kind, id }, remove: true } as const
  return (
    <IconButton
      label={`Unlink ${link.label ?? 'receipt'}`}
      disabled={busy}
      onClick={() =>
        void run(
          { id: derivedId(questId, `:unlink:${id}:${revision}`), ...command },
          'Receipt unlinked. Nothing was paid or refunded.',
        )
      }
    >
      <X className="ico" aria-hidden />
    </IconButton>
  )
}

/**
 * Stands in the foot for a quest that is shared or was revealed at some time, where deleting isn't
 * offered. A missing `archived` counts as false.
 */
function QuestArchiveButton({ quest: { id: questId, revision, archived = false } }: { quest: Quest }) {
  const { busy, run } = useQuestCommand()
  // The command names the state that is wanted instead of asking for a switch: an archived quest
  // sends false, any other sends true.
  const command = { kind: 'quest-archive', questId, revision, archived: !archived } as const
  return (
    <Button
      variant="ghost"
      disabled={busy}
      onClick={() =>
        void run(
          { id: derivedId(questId, `:archive:${revision}`), ...command },
          archived ? 'Quest restored.' : 'Quest archived. It is kept in your records.',
        )
      }
    >
      {archived ? 'Restore from archive' : 'Archive'}
    </Button>
  )
}

interface QuestDeleteDialogProps {
  quest: Quest
  close: () => void
  onDeleted: (() => void) | undefined
}

/**
 * Opened only from the button that appears for a quest that isn't shared and has no `revealedAt`,
 * which is what lets the text say that nobody has seen it.
 */
function QuestDeleteDialog({ quest: { id: questId, revision, title }, close, onDeleted }: QuestDeleteDialogProps) {
  const { run } = useQuestCommand()
  const { download } = useLedgerActions()
  // The id follows from the quest and its revision, so confirming twice sends the same command and
  // not a second deletion.
  const command = { id: derivedId(questId, `:delete:${revision}`), kind: 'quest-delete', questId, revision } as const
  return (
    <ConfirmDialog
      open
      onOpenChange={close}
      title="Delete this draft?"
      body={`Nobody has seen “${title}”. Deleting it removes the draft for good.`}
      tone="danger"
      copy={download}
      cancelLabel="Keep it"
      confirmLabel="Delete draft"
      onConfirm={async () => {
        // After a failure the quest stays open. After success the desk's `onDeleted` leaves the
        // record, which takes away the editor and this dialog with it.
        if (await run(command, 'Draft deleted.')) onDeleted?.()
      }}
    />
  )
}
