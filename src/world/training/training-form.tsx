/*
 * Lets a character ask for hours of NPC training within one downtime period, and keeps what is
 * typed as a draft until it is sent. The draft hook is called by whoever shows the form and handed
 * in as `edit`, so the text can outlive the form itself. The form fills in a default trainer,
 * turns hours into minutes and sends one command. After that the written parts are cleared and the
 * choices stay for the next request.
 */
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { DowntimeWindow } from '#model/records/finance/downtime-activities.ts'
import { isNpcCharacter } from '#model/rules/party/character-placement.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { HoursForm } from './hours-form.tsx'
import { formatHundredths, trainingCategoryLabels, hoursRange, trainingDaysText } from './words.ts'

/**
 * `window` is the downtime period that the hours are taken from, and it hides the browser's global
 * of that name inside the form. `characters` are those who may be picked as trainer, while the
 * NPCs are looked up in `table`.
 */
interface TrainingFormProps {
  table: CampaignTable
  window: DowntimeWindow
  characters: readonly Purse[]
  locked: boolean
  edit: ReturnType<typeof useTrainingDraft>
  onSent?: () => void
}

/**
 * These fields belong to one request and are emptied once it is sent. The tick for earlier
 * training is among them, so the next request does not count as historical by accident.
 */
const told = { topic: '', description: '', className: '', isHistorical: false, context: '' }
/**
 * These are the starting values for a new draft. The trainer stays empty here because the default
 * depends on the characters that the form is given.
 */
const blankTraining = { ...told, trainerId: '', npcId: '', category: 'martial' as const, hours: 8 }

/**
 * `as const` above gives the category the type of the single word `martial`. It is taken out and
 * widened here to all keys of the labels, or no other category could be chosen.
 */
interface TrainingDraft extends Omit<typeof blankTraining, 'category'> {
  category: keyof typeof trainingCategoryLabels
}

/** What is written of it. The choices are no loss. */
const toldOf = ({ topic, description, className, context }: TrainingDraft) => [topic, description, className, context]

/** What is filled in so far. */
export function useTrainingDraft(npcId = '') {
  return useDraft<TrainingDraft>({
    form: 'training',
    subject: 'training request',
    // The blank draft is made by a function, so that a form opened for a certain NPC starts with
    // that NPC already chosen.
    blank: () => ({ ...blankTraining, npcId }),
    // Drafts count as the same when their four texts agree. One with 12 hours and another trainer
    // but no text is thus the same as a blank one, and the tick for earlier training makes no
    // difference either.
    isSame: (draft, other) => sameParts(toldOf(draft), toldOf(other)),
    // Empty parts are dropped before joining, so a draft with just a topic and a context gives
    // those two with one blank line between them.
    textOf: (draft) => toldOf(draft).filter(Boolean).join('\n\n'),
  })
}

/** A character spends hours on teaching an NPC, if the DM agrees. */
export function TrainingForm(props: TrainingFormProps) {
  const { table, window, characters, locked, edit, onSent } = props
  const { draft, change } = edit
  const { npcId, category, topic, description, className, hours, isHistorical, context } = draft
  // Until a trainer is picked, the first of `characters` stands in, in the order they were handed
  // over and not in the sorted order of the list. The draft itself stays empty, so the default
  // follows the characters if they change. Without any characters the id is empty, and the form
  // cannot be sent.
  const trainerId = draft.trainerId || (characters[0]?.id ?? '')
  // `toSorted` gives a new array, which matters because `characters` is a read-only prop.
  const options = (purses: readonly Purse[]) => purses.toSorted((a, b) => compareNames(a.name, b.name))
  const npcs = pursesToChoose(table).filter((purse) => isNpcCharacter(table, purse))
  // The command counts in minutes, so 1.5 hours go out as 90.
  const minutes = hours * 60
  // The context is required just when the training is marked as earlier, and it is sent just then.
  // Text typed before the tick was taken away stays in the draft but is left out of the command,
  // so the request has no `historicalContext` at all. The review relies on that difference. The
  // sum divides by the period's own training day: 8 hours are one day at 8 hours a day.
  return (
    <HoursForm
      label="Request NPC training"
      edit={edit}
      disabled={locked || !trainerId || !npcId || !topic.trim() || (isHistorical && !context.trim())}
      onDone={() => {
        // Trainer, NPC, category and hours are carried over, so a second request for the same pair
        // needs only its new texts. This runs before `onSent`, which may close the form.
        edit.settle({ ...draft, ...told })
        onSent?.()
      }}
      submit={() => ({
        kind: 'downtime-training',
        windowId: window.id,
        trainerId,
        npcId,
        category,
        topic,
        description,
        className,
        minutes,
        ...(isHistorical && { historicalContext: context }),
      })}
      sum={
        <>
          <p role="status">
            <strong className="training-great">
              {countOf(formatHundredths(hours), 'hour')} ={' '}
              {trainingDaysText(hours / window.settings.trainingHoursPerDay)}
            </strong>
            <span className="block small hint">
              <span className="read-aloud"> · </span>
              {countOf(window.settings.trainingHoursPerDay, 'hour')} per training day for this period. Both participants
              use these hours.
            </span>
          </p>
          <p className="small">
            Request review to reserve these hours. Training changes no character statistics; milestones remain manual.
          </p>
        </>
      }
    >
      <fieldset className="training-part">
        <legend className="caps">Participants</legend>
        <div className="training-pair">
          <SearchSelectField
            label="Trainer"
            value={trainerId}
            options={options(characters)}
            onChange={(id) => change({ trainerId: id })}
          />
          <SearchSelectField
            label="NPC receiving training"
            placeholder="Choose an NPC"
            {...edit.field('npcId')}
            options={options(npcs.filter(({ id }) => id !== trainerId))}
          />
        </div>
        {npcId && (
          <p className="small hint">
            Training recipient: {findById(npcs, npcId)?.name ?? 'No longer available'}. Eligibility is checked when
            requested; missing sheet information requires a DM review note.
          </p>
        )}
      </fieldset>
      <fieldset className="training-part">
        <legend className="caps">Activity & time</legend>
        <div className="training-pair training-activity">
          <TextField
            label="Training subject"
            required
            maxLength={160}
            placeholder="Sword drills, history, carpentry…"
            {...edit.field('topic')}
          />
          <SelectField label="Training category" options={trainingCategoryLabels} {...edit.field('category')} />
          <NumberField label="Hours to allocate" {...hoursRange} {...edit.field('hours')} />
          <TextField
            label="Class to compare (optional)"
            maxLength={120}
            placeholder="Fighter"
            {...edit.field('className')}
          />
        </div>
      </fieldset>
      <fieldset className="training-part">
        <legend className="caps">Description & context</legend>
        <LongTextField label="Training description" rows={2} maxLength={4000} {...edit.field('description')} />
        <CheckboxRow label="Record training completed earlier" {...edit.tick('isHistorical')} />
        {isHistorical && (
          <LongTextField
            label="Historical training context"
            hint="Describe when and where training happened and the participants' levels then. The DM must confirm this history. The selected period's remaining hours still apply."
            required
            rows={2}
            maxLength={4000}
            {...edit.field('context')}
          />
        )}
      </fieldset>
    </HoursForm>
  )
}
