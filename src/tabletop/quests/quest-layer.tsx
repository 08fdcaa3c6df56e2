import { clsx } from 'clsx'
import { type MouseEvent, type ReactNode, useCallback, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { useQuestState } from '#ledger/quests/quest-state.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { groupBy } from '#model/base/group-by.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { QuestOnMap } from '#model/rules/quests/quest-map.ts'
import { useStored } from '#platform/store.ts'
import { framePoints, type Size } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { usePlace, usePlaceAt } from '../camera/map-layers.tsx'
import { useMapToolLayout } from '../frame/tool-layout.ts'
import { AreaHandles, roomBesidePanel } from './area-handles.tsx'
import type { QuestsOnMap } from './use-quests-on-map.ts'
import './quests.css'

type Area = QuestOnMap['areas'][number]

function useShownQuests({ list, view, chosenId }: QuestsOnMap): QuestOnMap[] {
  const { follow } = useQuestState().state
  const isShown = (id: string) => view.filter === 'all' || (view.filter === 'followed' && id === follow)
  return list.filter(({ quest: { id } }) => id === chosenId || isShown(id))
}

/** The circles in which something is, for the `PictureLayer`. */
export function QuestCircles({ quests }: { quests: QuestsOnMap }) {
  const shown = useShownQuests(quests)
  if (!quests.view.areas) return null
  return shown.flatMap(({ quest, areas }) =>
    areas.map((area) => (
      <AreaCircle key={area.key} area={area} moves={quests.moves} isChosen={quest.id === quests.chosenId} />
    )),
  )
}

function AreaCircle({ area, moves, isChosen }: Pick<QuestsOnMap, 'moves'> & { area: Area; isChosen: boolean }) {
  const element = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const write = () => {
      if (!element.current) return
      const { x, y, r } = moves.read().get(area.key) ?? area
      Object.assign(element.current.style, { left: `${x * 100}%`, top: `${y * 100}%`, width: `${r * 200}%` })
    }
    write()
    return moves.subscribe(write)
  }, [area, moves])
  return <div ref={element} className={clsx('quest-circle', isChosen && 'is-chosen')} />
}

interface QuestMarksProps {
  quests: QuestsOnMap
  mapId: string
  camera: MapCameraControl
  /** Before, the map lies anywhere. */
  isPlaced: boolean
  /** A quest was pressed. */
  onPress: (questId: string, event: MouseEvent) => void
}

/** The pins of quests and the names of their areas, for the `StandingLayer`. */
export function QuestMarks({ quests, mapId, camera, isPlaced, onPress }: QuestMarksProps) {
  const { view, chosenId, moves } = quests
  const isDm = useSeat().role === 'dm'
  const shown = useShownQuests(quests)
  useSoughtQuest(quests, mapId, camera, isPlaced)
  const pins = view.markers ? shown.flatMap(({ quest, pins: own }) => own.map((pin) => ({ ...pin, quest }))) : []
  const spots = groupBy(pins, ({ x, y }) => `${x}:${y}`)
  return (
    <>
      {Array.from(spots, ([spot, here]) =>
        here[0] ? (
          <PinRow key={spot} at={here[0]}>
            {here.map(({ key, quest, label }) => (
              <button
                key={key}
                type="button"
                className="quest-pin"
                aria-label={`Quest: ${quest.title}${label === quest.title ? '' : ` · ${label}`}`}
                aria-pressed={quest.id === chosenId}
                title={label || quest.title}
                onClick={(event) => onPress(quest.id, event)}
              />
            ))}
          </PinRow>
        ) : null,
      )}
      {view.areas &&
        shown.flatMap(({ quest, areas }) =>
          areas.map((area) => (
            <AreaName
              key={area.key}
              area={area}
              title={quest.title}
              moves={moves}
              isChosen={quest.id === chosenId}
              onPress={(event) => onPress(quest.id, event)}
            />
          )),
        )}
      {view.areas &&
        isDm &&
        shown
          .filter(({ quest }) => quest.id === chosenId)
          .flatMap(({ quest, areas }) =>
            areas.map((area) => (
              <AreaHandles key={area.key} area={area} name={area.label ?? quest.title} moves={moves} camera={camera} />
            )),
          )}
    </>
  )
}

/** Quests that lead to the same spot stand side by side, above what is there. */
function PinRow({ at, children }: { at: MapPoint; children: ReactNode }) {
  return (
    <div ref={usePlaceAt<HTMLDivElement>(at)} className="quest-pins">
      {children}
    </div>
  )
}

interface AreaNameProps extends Pick<QuestsOnMap, 'moves'> {
  area: Area
  title: string
  isChosen: boolean
  onPress: (event: MouseEvent) => void
}

/** At the top of its circle. */
function AreaName({ area, title, moves, isChosen, onPress }: AreaNameProps) {
  const element = useRef<HTMLButtonElement>(null)
  const place = useCallback(
    ({ width, height }: Size) => {
      const { x, y, r } = moves.read().get(area.key) ?? area
      if (element.current) element.current.style.translate = `${x * width}px ${y * height - r * width}px`
    },
    [area, moves],
  )
  usePlace(place, moves)
  return (
    <button
      ref={element}
      type="button"
      className="quest-area-name"
      aria-label={`Quest area: ${title}${area.label ? ` · ${area.label}` : ''}`}
      aria-pressed={isChosen}
      title={area.label ?? title}
      onClick={onPress}
    >
      <span>{area.label ?? title}</span>
    </button>
  )
}

/** Brings a quest into the part of the map that its panel leaves free, once it is there. */
function useSoughtQuest({ sought, list }: QuestsOnMap, mapId: string, camera: MapCameraControl, isPlaced: boolean) {
  const asked = useStored(sought)
  const isPhone = useMapToolLayout() === 'phone'
  const found = isPlaced && asked?.mapId === mapId && list.find(({ quest }) => quest.id === asked.questId)
  const show = useEffectEvent(() => {
    if (!found) return
    sought.write(undefined)
    const view = camera.read()
    const tall = view.fitted.width / view.fitted.height
    const corners = found.areas.flatMap(({ x, y, r }) => [
      { x: Math.max(0, x - r), y: Math.max(0, y - r * tall) },
      { x: Math.min(1, x + r), y: Math.min(1, y + r * tall) },
    ])
    camera.move(framePoints(view, [...found.pins, ...corners], roomBesidePanel(view, isPhone), 44, 3))
  })
  useEffect(() => show(), [asked, found])
}
