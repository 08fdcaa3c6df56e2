/*
 * Handles what a quest changes in faction renown, before and after it is completed.
 * `useQuestRenown` keeps the giver and rewards as an editable draft and saves them as one command;
 * `QuestRenownEditor` draws that draft, or a fixed list once the rewards are locked.
 * `QuestRenownOffer` serves completed quests that had no rewards, with a single change applied
 * directly to a faction. Both hold amounts as typed text and recipients as a string, and turn them
 * into numbers and ids only when sending.
 */
import { readNumber } from '#model/base/money/read-number.ts'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useQuestCommand } from '#shell/use-quest-command.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type Faction, maxRenownChange } from '#model/records/factions/faction.ts'
import { mostRenownRewards, type Quest, type QuestRenownReward } from '#model/records/quests/quest.ts'
import { renownCharacters } from '#model/rules/factions/party-standing.ts'
import { isPlayerCharacter } from '#model/rules/party/character-placement.ts'
import { questReason } from '#model/rules/quests/quest-knowers.ts'
import { toast } from '#platform/toasts.ts'
import { keepValue, ownersKey, readValue } from '#platform/device-values.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { Button } from '#ui/controls/button.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { intoNewRow } from '#ui/into-new-row.ts'
import { PartHead } from './quest-views.tsx'
import { renownRewardText } from './renown-reward-text.ts'

interface QuestRenownProps {
  table: CampaignTable
  quest: Quest
}

/** A reward while it is typed. */
interface RewardRow {
  factionId: string
  change: string
  /** `party`, or the chosen characters' ids as JSON. */
  who: string
}

/**
 * The draft that is edited and compared with the stored quest; an empty `giverId` means no
 * faction.
 */
interface Renown {
  giverId: string
  rows: readonly RewardRow[]
}

/**
 * Deleted factions are left out, so they can't be picked; a table without factions gives an empty
 * list.
 */
const factionsOf = ({ journal }: CampaignTable) => (journal.factions ?? []).filter(({ deleted }) => !deleted)
/**
 * A select needs a plain string as its value: a target of characters a and b becomes `["a","b"]`.
 * `save` parses it back.
 */
const whoOf = (target: QuestRenownReward['target']) =>
  target.kind === 'party' ? 'party' : JSON.stringify(target.purseIds)

export const changedElsewhere = 'Quest changed on another device. Nothing was saved.'

/**
 * Shared by the number fields and by `readChange`, so both use the same limits.
 */
const changes = { min: -maxRenownChange, max: maxRenownChange }

/** A whole number other than 0 that renown can change by. */
function readChange(text: string): number | undefined {
  // `||` also turns 0 into undefined, so callers test a single value for "not usable": "-5" gives
  // -5, while "0" gives undefined.
  return readNumber(text, changes).number || undefined
}

/** What the DM sets for a quest in renown, until it is saved. */
export function useQuestRenown(table: CampaignTable, quest: Quest | undefined) {
  const { renownRewards = [], renownAppliedAt, giverFactionId = '', revision = 0 } = quest ?? {}
  // Rewards already applied stay locked when the quest is reopened, because `renownAppliedAt` is
  // checked apart from the status.
  const isLocked = renownAppliedAt !== undefined || quest?.status === 'completed'
  // Written in the form the fields use, with numbers as text, so it can be compared with the
  // draft. A giver whose faction was deleted reads as none.
  const stored: Renown = {
    giverId: findById(factionsOf(table), giverFactionId)?.id ?? '',
    rows: renownRewards.map(({ factionId, delta, target }) => ({ factionId, change: `${delta}`, who: whoOf(target) })),
  }
  // Without a quest there is no form name to keep the draft under.
  const edit = useDraft({ form: quest && `quest-renown/${quest.id}`, subject: 'quest renown', stored })
  const { giverId, rows } = edit.draft
  const { busy, run } = useQuestCommand()
  // The id is tied to the content and revision being sent, so an edit, or a newer revision of the
  // quest, changes its key.
  const { commandId, renew } = useCommandId(JSON.stringify([giverId, rows, revision]))

  // Answers whether the caller may go on: false after a fault or a failed command, true once
  // saved.
  const save = async (): Promise<boolean> => {
    // With no quest there is nothing to send, and that counts as success.
    if (!quest) return true
    const unchosen = rows.some(({ factionId }) => !factionId)
    // A row whose change can't be read gives no reward, which makes this list shorter than `rows`.
    // The check below relies on that: three rows with one set to "0" give two rewards, and saving
    // stops.
    const rewards = rows.flatMap(({ factionId, change, who }): QuestRenownReward[] => {
      const delta = readChange(change)
      const target: QuestRenownReward['target'] =
        who === 'party' ? { kind: 'party' } : { kind: 'characters', purseIds: JSON.parse(who) as string[] }
      return delta === undefined ? [] : [{ factionId, delta, target }]
    })
    // The order matters. A clash stops everything, even on a locked quest. A lock then skips the
    // row checks, since the rows aren't sent in that case. A missing faction is named before a
    // wrong number.
    const fault = edit.isClashing
      ? changedElsewhere
      : isLocked
        ? ''
        : unchosen
          ? 'Choose a faction for each renown reward.'
          : rewards.length < rows.length
            ? `Each renown change is a whole number other than 0, up to ${maxRenownChange}.`
            : ''
    if (fault) {
      toast.error(fault)
      return false
    }
    // On a locked quest only the giver can change, so its stored rewards are sent back as they
    // are. `null` is how the command says there is no giver.
    const wanted = { giverFactionId: giverId || null, rewards: isLocked ? renownRewards : rewards }
    const command = { id: commandId, kind: 'quest-renown', questId: quest.id, revision, ...wanted } as const
    // After a failure the draft and the command id both stay, so trying again sends the same
    // command.
    if (!(await run(command, 'Renown rewards saved.'))) return false
    // Only after success is the draft settled, and a fresh id taken for the next save.
    edit.settle()
    renew()
    return true
  }
  return { edit, isLocked, busy, save }
}

type QuestRenownEditorProps = QuestRenownProps & { renown: ReturnType<typeof useQuestRenown> }

/** For which faction a quest is done, and what completing it changes. */
export function QuestRenownEditor({ table, quest, renown }: QuestRenownEditorProps) {
  // The skipped list holds positions in `renownRewards`, so the locked list must be drawn in
  // stored order for the notes to land on the right rewards.
  const { renownRewards = [], renownSkipped = [], renownAppliedAt } = quest
  const { edit, isLocked, busy, save } = renown
  const { change } = edit
  const { giverId, rows } = edit.draft
  const factions = factionsOf(table)
  // Hidden only when there is nothing to choose and nothing stored; a quest with old rewards still
  // shows them after its factions are gone.
  if (factions.length === 0 && renownRewards.length === 0 && !quest.giverFactionId) return null

  return (
    <section className="quest-renown" aria-label="Renown rewards">
      <FormField
        label="Giver faction"
        hint="Optional. Suggested when you change renown for this quest; players see it only while the faction is visible."
      >
        <FactionSelect factions={factions} none="None" {...edit.field('giverId')} />
      </FormField>
      <PartHead>Renown rewards</PartHead>
      {isLocked ? (
        <>
          <ul>
            {renownRewards.map((reward, place) => (
              <li key={place}>
                {renownRewardText(table, reward)}
                {renownSkipped.includes(place) && ' (skipped: its faction was deleted or it reached nobody)'}
              </li>
            ))}
          </ul>
          {renownRewards.length === 0 && <p>None.</p>}
          <p className="small hint">
            {renownAppliedAt === undefined
              ? 'The quest is completed; change renown on Factions.'
              : "Applied when the quest was completed. Reopening doesn't undo them; change renown on Factions."}
          </p>
        </>
      ) : (
        <RewardRows table={table} rows={rows} onChange={(next) => change({ rows: next })} giverId={giverId} />
      )}
      <DraftNotice of={edit} clash={changedElsewhere} />
      <Button
        variant="secondary"
        className="justify-self-start"
        disabled={busy || edit.isClashing}
        onClick={() => void save()}
      >
        {busy ? 'Saving…' : 'Save renown'}
      </Button>
    </section>
  )
}

interface RewardRowsProps {
  table: CampaignTable
  rows: readonly RewardRow[]
  onChange: (rows: readonly RewardRow[]) => void
  giverId: string
}

/**
 * The rows still open to editing. It keeps no state: adding, changing and removing each hand a
 * whole new list to `onChange`.
 */
function RewardRows({ table, rows, onChange, giverId }: RewardRowsProps) {
  const factions = factionsOf(table)
  // A new row starts with the quest's giver, or else the first faction; with neither, the button
  // to add one isn't shown.
  const factionId = giverId || (factions[0]?.id ?? '')
  return (
    <>
      <p className="small hint">
        Applied automatically when you complete the quest, with the Favor the gains earn. Nothing changes before then.
      </p>
      {rows.map((row, index) => {
        // The row is found by identity, since rows have no id and two of them may hold the same
        // values.
        const change = (part: Partial<RewardRow>) =>
          onChange(rows.map((other) => (other === row ? { ...row, ...part } : other)))
        const { field } = inputsFor(row, change)
        return (
          <div key={index} className="quest-renown-row">
            <FormField label="Faction">
              <FactionSelect
                aria-label={`Reward ${index + 1} faction`}
                factions={factions}
                none="Choose…"
                {...field('factionId')}
              />
            </FormField>
            <FormField label="Renown change">
              <NumberText {...changes} aria-label={`Reward ${index + 1} renown change`} {...field('change')} />
            </FormField>
            <FormField label="Who">
              <WhoSelect
                aria-label={`Reward ${index + 1} who`}
                table={table}
                party="The party (when completed)"
                {...field('who')}
              />
            </FormField>
            <Button variant="remove" onClick={() => onChange(rows.filter((other) => other !== row))}>
              Remove<span className="read-aloud"> reward {index + 1}</span>
            </Button>
          </div>
        )
      })}
      {rows.length < mostRenownRewards && factions.length > 0 && (
        <LinkButton
          className="justify-self-start"
          onClick={intoNewRow(() => onChange([...rows, { factionId, change: '10', who: 'party' }]))}
        >
          <Plus className="ico" aria-hidden />
          Add a renown reward
        </LinkButton>
      )}
    </>
  )
}

interface FactionSelectProps {
  factions: readonly Faction[]
  none: string
  value: string
  onChange: (factionId: string) => void
  'aria-label'?: string
}

/**
 * Hidden factions stay selectable and are marked "(hidden)", as this list is for the DM. `none` is
 * the wording for no choice.
 */
function FactionSelect({ factions, none, onChange, ...rest }: FactionSelectProps) {
  return (
    <Select
      {...rest}
      none={none}
      options={factions.map(({ id, name, hidden }) => ({ value: id, label: `${name}${hidden ? ' (hidden)' : ''}` }))}
      onChange={onChange}
    />
  )
}

interface WhoSelectProps {
  table: CampaignTable
  party: string
  value: string
  onChange: (who: string) => void
  'aria-label': string
}

/**
 * Offers the party or one player character. A reward for several characters can be kept but not
 * put together here.
 */
function WhoSelect({ table, party, value, onChange, ...rest }: WhoSelectProps) {
  const characters = table.purses.filter((purse) => isPlayerCharacter(table, purse))
  // Has to be written just as `whoOf` writes a single id, because options are matched by comparing
  // strings.
  const options = characters.map(({ id, name }) => ({ who: JSON.stringify([id]), name }))
  // `["a","b"]` matches no single character, so it gets an option of its own, labelled with both
  // names. Without it the select would hold a value it doesn't list. Once another option is
  // chosen, this one disappears.
  const isListed = value === 'party' || options.some(({ who }) => who === value)
  const several = isListed ? [] : (JSON.parse(value) as string[])
  return (
    <Select
      {...rest}
      options={[
        { value: 'party', label: party },
        ...options.map(({ who, name }) => ({ value: who, label: name })),
        !isListed && {
          value,
          label: several.map((id) => findById(table.purses, id)?.name ?? 'a character').join(', '),
        },
      ]}
      value={value}
      onChange={onChange}
    />
  )
}

/**
 * One key per quest, so dismissing one offer leaves those of other quests alone.
 */
const dismissedKey = (questId: string) => ownersKey`coinreckon.quest-renown-offer.${questId}`

/** After a quest without renown rewards: one change of renown, if the DM wants it. */
export function QuestRenownOffer({ table, quest }: QuestRenownProps) {
  const factions = factionsOf(table)
  const party = renownCharacters(table)
  // Read once when the offer is first mounted; later changes go through `dismiss`, which sets both
  // the stored value and this state.
  const [isDismissed, setDismissed] = useState(() => readValue(dismissedKey(quest.id)) === '1')
  // Suggests the giver only if its faction still exists; otherwise the DM has to choose one.
  const [factionId, setFactionId] = useState(() => findById(factions, quest.giverFactionId ?? '')?.id ?? '')
  const [change, setChange] = useState('10')
  const [who, setWho] = useState('party')
  const [error, setError] = useState('')
  const { busy, run } = useQuestCommand()
  // Applying the same choice again after a failure keeps the same key; another faction, amount or
  // recipient makes a new one.
  const { commandId } = useCommandId(JSON.stringify([quest.id, factionId, change, who]))
  const isOffered = quest.status === 'completed' && !quest.renownRewards?.length && factions.length > 0
  // Comes after the hooks because React needs the same hooks in the same order on each render.
  if (!isOffered || isDismissed) return null

  const dismiss = () => {
    keepValue(dismissedKey(quest.id), '1')
    setDismissed(true)
  }
  const apply = async () => {
    const delta = readChange(change)
    // "The party" is turned into ids when the button is pressed, so it means the characters
    // `renownCharacters` finds then, and it can be empty.
    const purseIds = who === 'party' ? party.map(({ id }) => id) : (JSON.parse(who) as string[])
    const fault = !factionId
      ? 'Choose a faction.'
      : delta === undefined
        ? 'Choose a whole number other than 0.'
        : purseIds.length === 0
          ? 'Nobody is travelling with the party.'
          : ''
    // Also clears an earlier message when the new try has no fault.
    setError(fault)
    // `fault` already covers an unreadable change; naming `delta` again lets TypeScript treat it
    // as a number below.
    if (fault || delta === undefined) return
    // Each character gets the full change, not a share: 10 for a party of four is 10 apiece.
    const characters = purseIds.map((characterId) => ({ characterId, delta }))
    const reason = questReason(table, quest, purseIds)
    // The offer goes away for good only if the command succeeds; otherwise it stays with its
    // fields as filled in.
    if (await run({ id: commandId, kind: 'faction-renown', factionId, characters, reason }, 'Renown changed.'))
      dismiss()
  }

  return (
    <section className="quest-renown" aria-label="Change renown for this quest?">
      <PartHead>Change renown for this quest?</PartHead>
      <p className="small hint">
        This quest had no renown rewards. Adjust and apply a change, or dismiss it; nothing changes unless you apply.
      </p>
      <div className="quest-renown-row">
        <FormField label="Faction">
          <FactionSelect
            aria-label="Offer faction"
            factions={factions}
            none="Choose…"
            value={factionId}
            onChange={setFactionId}
          />
        </FormField>
        <FormField label="Renown change">
          <NumberText {...changes} aria-label="Offer renown change" value={change} onChange={setChange} />
        </FormField>
        <FormField label="Who">
          <WhoSelect
            aria-label="Offer who"
            table={table}
            party={`Whole party (${party.length})`}
            value={who}
            onChange={setWho}
          />
        </FormField>
      </div>
      <ErrorLine>{error}</ErrorLine>
      <div className="flex gap-2">
        <Button variant="secondary" disabled={busy} onClick={() => void apply()}>
          {busy ? 'Applying…' : 'Apply renown'}
        </Button>
        <Button variant="ghost" onClick={dismiss}>
          Dismiss
        </Button>
      </div>
    </section>
  )
}
