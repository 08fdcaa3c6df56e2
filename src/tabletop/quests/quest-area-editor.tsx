/*
 * Shows the form for one area's label, radius and objective, and deletes the area. Typed values
 * live in a draft over the stored ones; saving turns the radius text into a share of the picture's
 * width and hands `save` a function that changes the quest. The centre can't be edited here, since
 * the handles on the map move it.
 */
import type { Quest, QuestArea } from '#model/records/quests/quest.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { pictureWidth, radiusText, readRadius } from './area-radius.ts'
import type { SaveQuest } from './use-quest-saves.ts'

interface QuestAreaEditorProps {
  quest: Quest
  area: QuestArea
  map: MapRecord
  /**
   * True while a save runs; it blocks both saving and deleting here.
   */
  busy: boolean
  save: SaveQuest
}

export function QuestAreaEditor({ quest, area, map, busy, save }: QuestAreaEditorProps) {
  // What wasn't typed here follows the map, where the area is dragged.
  const edit = useDraft({
    form: `quest-area/${area.id}`,
    subject: 'quest area',
    stored: { label: area.label ?? '', radius: radiusText(map, area.r), objectiveId: area.objectiveId ?? '' },
  })
  // `radius` is text. With percent, a stored 0.0833 shows as 8.3, and reading that back would give
  // 0.083; so text that still equals the stored radius takes the stored number.
  const { label, radius, objectiveId } = edit.draft
  // The field shows one decimal: what nobody touched stays exact.
  const r = radius === radiusText(map, area.r) ? area.r : readRadius(map, radius)
  // A radius that can't be read, or isn't above 0, leaves `r` undefined and keeps the form from
  // being sent.
  const isReady = edit.isDirty && !edit.isClashing && !busy && r !== undefined
  const { unit } = pictureWidth(map)

  const saveArea = async () => {
    if (r === undefined) return
    const change = (other: QuestArea): QuestArea => {
      // The centre comes from the quest as it is when the change is applied, not from the props,
      // so a move saved in between isn't undone.
      const { id, mapId, x, y } = other
      // Empty choices are left out instead of stored as empty text: a label of blanks goes away,
      // and the area's name falls back to the quest's title.
      return { id, mapId, x, y, r, ...(label.trim() && { label: label.trim() }), ...(objectiveId && { objectiveId }) }
    }
    const isSaved = await save(
      quest.id,
      (body) => ({ ...body, areas: body.areas.map((other) => (other.id === area.id ? change(other) : other)) }),
      'Area saved.',
    )
    // After a failed save the draft stays, and nothing typed is lost.
    if (isSaved) edit.settle()
  }
  return (
    <Form
      className="map-quest-area"
      aria-label={`Area: ${area.label ?? quest.title}`}
      onSend={() => isReady && saveArea()}
    >
      <TextField
        label="Label (players read this)"
        maxLength={120}
        placeholder="Harkon's horse is somewhere in here"
        {...edit.field('label')}
      />
      <FormField
        label={`Radius (${unit ?? '% of the map width'})`}
        hint={r === undefined && <span className="error">Enter a number above 0.</span>}
      >
        <NumberText step="any" aria-invalid={r === undefined} {...edit.field('radius')} />
      </FormField>
      <SelectField
        label="For objective"
        none="The whole quest"
        options={quest.objectives.map(({ id, text, hidden }) => ({
          value: id,
          label: `${text}${hidden ? ' (hidden)' : ''}`,
        }))}
        {...edit.field('objectiveId')}
      />
      <DraftNotice of={edit} />
      <div className="map-panel-actions">
        <Button type="submit" variant="secondary" disabled={!isReady}>
          Save area
        </Button>
        <Button
          variant="ghost"
          disabled={busy}
          onClick={() =>
            void save(
              quest.id,
              (body) => ({ ...body, areas: body.areas.filter(({ id }) => id !== area.id) }),
              'Area deleted.',
            )
          }
        >
          Delete area
        </Button>
      </div>
    </Form>
  )
}
