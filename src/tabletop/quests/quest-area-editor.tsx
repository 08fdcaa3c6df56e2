import { useState } from 'react'
import type { Quest, QuestArea } from '#model/records/quests/quest.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { Button } from '#ui/controls/button.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { pictureWidth, radiusText, readRadius } from './area-radius.ts'
import type { SaveQuest } from './use-quest-saves.ts'

interface QuestAreaEditorProps {
  quest: Quest
  area: QuestArea
  map: MapRecord
  busy: boolean
  save: SaveQuest
}

export function QuestAreaEditor({ quest, area, map, busy, save }: QuestAreaEditorProps) {
  // What wasn't typed here follows the map, where the area is dragged.
  const [typed, setTyped] = useState<{ label?: string; radius?: string; objectiveId?: string }>({})
  const type = (part: typeof typed) => setTyped((before) => ({ ...before, ...part }))
  const { label = area.label ?? '', objectiveId = area.objectiveId ?? '' } = typed
  const radius = typed.radius ?? radiusText(map, area.r)
  // The field shows one decimal: what nobody touched stays exact.
  const r = radius === radiusText(map, area.r) ? area.r : readRadius(map, radius)
  const isChanged =
    label.trim() !== (area.label ?? '') ||
    objectiveId !== (area.objectiveId ?? '') ||
    r === undefined ||
    Math.abs(r - area.r) > 0.000001
  useDraftGuard(isChanged, 'quest area')
  const { unit } = pictureWidth(map)

  const saveArea = async () => {
    if (r === undefined) return
    const change = (other: QuestArea): QuestArea => {
      const { id, mapId, x, y } = other
      return { id, mapId, x, y, r, ...(label.trim() && { label: label.trim() }), ...(objectiveId && { objectiveId }) }
    }
    const isSaved = await save(
      quest.id,
      (body) => ({ ...body, areas: body.areas.map((other) => (other.id === area.id ? change(other) : other)) }),
      'Area saved.',
    )
    if (isSaved) setTyped({})
  }
  return (
    <form
      className="map-quest-area"
      aria-label={`Area: ${area.label ?? quest.title}`}
      onSubmit={(event) => {
        event.preventDefault()
        if (isChanged && !busy) void saveArea()
      }}
    >
      <FormField label="Label (players read this)">
        <TextInput
          maxLength={120}
          placeholder="Harkon's horse is somewhere in here"
          value={label}
          onChange={({ currentTarget }) => type({ label: currentTarget.value })}
        />
      </FormField>
      <FormField
        label={`Radius (${unit ?? '% of the map width'})`}
        hint={r === undefined && <span className="error">Enter a number above 0.</span>}
      >
        <NumberText
          step="any"
          aria-invalid={r === undefined}
          value={radius}
          onChange={(text) => type({ radius: text })}
        />
      </FormField>
      <FormField label="For objective">
        <Select
          none="The whole quest"
          options={quest.objectives.map(({ id, text, hidden }) => ({
            value: id,
            label: `${text}${hidden ? ' (hidden)' : ''}`,
          }))}
          value={objectiveId}
          onChange={(objectiveId) => type({ objectiveId })}
        />
      </FormField>
      <div className="map-panel-actions">
        <Button type="submit" variant="secondary" disabled={busy || !isChanged || r === undefined}>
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
    </form>
  )
}
