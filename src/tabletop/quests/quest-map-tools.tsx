/*
 * Lets the DM choose a quest, link it with pins on the open map, and add or edit its areas there.
 * The choice itself belongs to the parent, while the pin about to be linked is kept here. Each
 * change goes through `save` as a function of the quest's body, which adds or removes one entry
 * and leaves the others alone. Areas that exist already are handed to their own forms, which share
 * the same `busy` and `save`.
 */
import { compareNames } from '#model/base/compare-names.ts'
import { X } from 'lucide-react'
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Quest } from '#model/records/quests/quest.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { groupQuests, isQuestShared } from '#model/rules/quests/quest-lists.ts'
import { questPinOptions } from '#model/rules/quests/quest-map.ts'
import { Button } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { QuestAreaEditor } from './quest-area-editor.tsx'
import { useQuestSaves } from './use-quest-saves.ts'

interface QuestMapToolsProps {
  map: MapRecord
  table: CampaignTable
  chosenId: string
  choose: (questId: string) => void
}

/**
 * Limits for the whole quest over all maps, not for this one. With 10 pins linked elsewhere, the
 * field for linking disappears here too.
 */
const [mostPins, mostAreas] = [10, 30]

/** The DM links a quest with pins of this map, and draws its areas. */
export function QuestMapTools({ map, table, chosenId, choose }: QuestMapToolsProps) {
  const { play, drafts } = groupQuests(table)
  // Spreading into a new array lets quests in play and drafts be sorted by title as one list.
  const quests = [...play, ...drafts].toSorted((a, b) => compareNames(a.title, b.title))
  // Undefined when the id matches no quest in play or draft; then just the selection is shown.
  const quest = findById(quests, chosenId)
  if (quests.length === 0) return <p className="hint">Write a quest first (Open the quest log → New quest).</p>
  return (
    <section aria-label="Quest map tools" className="map-quest-tools">
      <SelectField
        label="Quest"
        none="Choose a quest…"
        options={quests.map((each) => ({
          value: each.id,
          label: `${each.title}${!isQuestShared(each) ? ' (draft)' : ''}`,
        }))}
        value={quest?.id}
        onChange={choose}
      />
      {quest && <ChosenTools key={`${map.id}|${quest.id}`} {...{ map, table, quest, choose }} />}
      <p className="small hint">Places (market locations) are linked in the quest log, per quest and per objective.</p>
    </section>
  )
}

function ChosenTools({ map, table, quest, choose }: Omit<QuestMapToolsProps, 'chosenId'> & { quest: Quest }) {
  // One `busy` for pins and areas alike: while a save runs, the other buttons of this quest wait.
  const { busy, save } = useQuestSaves()
  // The parent keys this component by map and quest, so changing either starts it afresh and a pin
  // picked on another map can't be linked here.
  const [chosenPin, choosePin] = useState('')
  const pins = questPinOptions(table, map)
  // A quest may have pins on several maps. This list takes those of the open one, and unlinking
  // compares map and marker, so that links on other maps stay.
  const linked = quest.markers.filter(({ mapId }) => mapId === map.id)
  // Pins already linked aren't offered again, which keeps the same link from being added twice.
  const free = pins.filter((pin) => !linked.some(({ markerId }) => markerId === pin.markerId))
  const areas = quest.areas.filter(({ mapId }) => mapId === map.id)

  const linkPin = async () => {
    const marker = { mapId: map.id, markerId: chosenPin }
    const isSaved = await save(
      quest.id,
      (body) => ({ ...body, markers: [...body.markers, marker] }),
      'Pin linked to the quest.',
    )
    // After a failed save the choice stays, ready for another try.
    if (isSaved) choosePin('')
  }
  const addArea = async () => {
    // A new area starts at the first pin linked on this map. Without one, or when its id isn't
    // among the map's markers, it starts in the middle.
    const { x, y } = findById(map.markers, linked[0]?.markerId ?? '') ?? { x: 0.5, y: 0.5 }
    // The radius is a share of the picture's width: 0.08 on a map 300 feet wide makes 24 feet.
    const area = { id: randomId(), mapId: map.id, x, y, r: 0.08 }
    const isSaved = await save(
      quest.id,
      (body) => ({ ...body, areas: [...body.areas, area] }),
      'Area added. Drag it into place.',
    )
    if (isSaved) choose(quest.id)
  }
  return (
    <>
      {linked.length > 0 && (
        <section aria-label="Pins on this map">
          <h3 className="caps hint">Pins on this map</h3>
          <ul>
            {linked.map(({ markerId }) => {
              // A linked pin that is no longer among the options is still listed under a general
              // name, so that it can be unlinked.
              const label = pins.find((pin) => pin.markerId === markerId)?.label ?? 'Pin'
              return (
                <li key={markerId} className="map-quest-pin">
                  {label}
                  <IconButton
                    label={`Unlink ${label}`}
                    title={`Unlink ${label}`}
                    disabled={busy}
                    onClick={() =>
                      void save(
                        quest.id,
                        (body) => ({
                          ...body,
                          markers: body.markers.filter((pin) => pin.mapId !== map.id || pin.markerId !== markerId),
                        }),
                        'Pin unlinked.',
                      )
                    }
                  >
                    <X className="ico" aria-hidden />
                  </IconButton>
                </li>
              )
            })}
          </ul>
        </section>
      )}
      {pins.length > 0 && quest.markers.length < mostPins && (
        <div className="map-quest-link">
          <SelectField
            label="Link a pin on this map"
            none="Choose a pin…"
            options={free.map(({ markerId, label }) => ({ value: markerId, label }))}
            value={chosenPin}
            onChange={choosePin}
          />
          <Button variant="secondary" disabled={busy || !chosenPin} onClick={() => void linkPin()}>
            Link pin
          </Button>
        </div>
      )}
      <section aria-label="Areas on this map">
        <h3 className="caps hint">Areas on this map</h3>
        <p className="small hint">
          A general area, not an exact spot: place it off-centre if you like. Drag its centre or edge on the map.
        </p>
        {areas.map((area) => (
          <QuestAreaEditor key={area.id} {...{ quest, area, map, busy, save }} />
        ))}
        {quest.areas.length < mostAreas && (
          <Button variant="secondary" disabled={busy} onClick={() => void addArea()}>
            Add radius area
          </Button>
        )}
      </section>
    </>
  )
}
