/*
 * Draws quests on the map in two layers: circles that scale with the picture, and pins, area names
 * and handles that stand on it. Both take the same filtered list of quests, so a circle and its
 * name appear together. Positions come from the pending moves first and the stored area second,
 * which lets circle, name and handles follow a drag without a render. Pressing a pin, a title in a
 * list or an area's name reports the quest's id to the parent. A request to show a quest waits in
 * `sought` until this map is placed and lists it; then the camera moves there once.
 */
import { clsx } from 'clsx'
import { X } from 'lucide-react'
import { Popover } from 'radix-ui'
import {
  type MouseEvent,
  type ReactNode,
  type SyntheticEvent,
  useCallback,
  useContext,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { useQuestState } from '#ledger/quests/quest-state.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { groupBy } from '#model/base/group-by.ts'
import { countOf } from '#model/base/text.ts'
import type { QuestOnMap } from '#model/rules/quests/quest-map.ts'
import { useStored } from '#platform/store.ts'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { PortalContainerContext } from '#ui/dialogs/portal-container.ts'
import { framePoints, type Size } from '../camera/camera.ts'
import type { MapCameraControl } from '../camera/map-camera.ts'
import { usePlace, usePlaceAt } from '../camera/map-layers.tsx'
import { useMapToolLayout } from '../frame/tool-layout.ts'
import { blockSize, type RecordGroup, spotKey, useCrowded } from '../view/record-icons.tsx'
import { AreaHandles, roomBesidePanel } from './area-handles.tsx'
import type { QuestsOnMap } from './use-quests-on-map.ts'
import './quests.css'

type Area = QuestOnMap['areas'][number]

function useShownQuests({ list, view, chosenId }: QuestsOnMap): QuestOnMap[] {
  const { follow } = useQuestState().state
  const isShown = (id: string) => view.filter === 'all' || (view.filter === 'followed' && id === follow)
  // The chosen quest passes whatever the filter says, so that choosing a hidden one still shows
  // it.
  return list.filter(({ quest: { id } }) => id === chosenId || isShown(id))
}

/** The circles in which something is, for the `PictureLayer`. */
export function QuestCircles({ quests }: { quests: QuestsOnMap }) {
  const shown = useShownQuests(quests)
  // Stands below the hook, which has to run on every render.
  if (!quests.view.areas) return null
  return shown.flatMap(({ quest, areas }) =>
    areas.map((area) => (
      <AreaCircle key={area.key} area={area} moves={quests.moves} isChosen={quest.id === quests.chosenId} />
    )),
  )
}

function AreaCircle({ area, moves, isChosen }: Pick<QuestsOnMap, 'moves'> & { area: Area; isChosen: boolean }) {
  const element = useRef<HTMLDivElement>(null)
  // A layout effect, so the circle has its place before the first paint; returning the unsubscribe
  // stops the writes once the area changes or goes.
  useLayoutEffect(() => {
    const write = () => {
      if (!element.current) return
      const { x, y, r } = moves.read().get(area.key) ?? area
      // Percentages of the picture, so zooming needs no new write. The width is the diameter: a
      // radius of 0.08 gives 16%.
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
  /** What else stands on the map, below the quests that lead there. */
  groups: readonly RecordGroup[]
  /** Whether a click was meant, or ended a drag of the map. */
  isClick: (event: Pick<MouseEvent, 'detail'>) => boolean
  /** A quest was pressed. */
  onPress: (questId: string) => void
}

/** The pins of quests and the names of their areas, for the `StandingLayer`. */
export function QuestMarks({ quests, mapId, camera, isPlaced, groups, isClick, onPress }: QuestMarksProps) {
  const { view, chosenId, moves } = quests
  const isDm = useSeat().role === 'dm'
  const shown = useShownQuests(quests)
  // Called whether or not markers and areas are switched on, so a sought quest is framed either
  // way.
  useSoughtQuest(quests, mapId, camera, isPlaced)
  // Each pin takes its quest along, because grouping by spot mixes the pins of different quests.
  const pins = view.markers ? shown.flatMap(({ quest, pins: own }) => own.map((pin) => ({ ...pin, quest }))) : []
  const { follow } = useQuestState().state
  // Quests that lead to the same spot share one button; separate ones would cover each other. The
  // same key finds the group of records standing there, if there is one.
  const spots = groupBy(pins, spotKey)
  return (
    <>
      {Array.from(spots, ([spot, here]) => (
        <QuestPins
          key={spot}
          pins={here}
          groups={groups}
          group={groups.find(({ key }) => key === spot)}
          {...{ chosenId, follow, isClick, onPress }}
        />
      ))}
      {view.areas &&
        shown.flatMap(({ quest, areas }) =>
          areas.map((area) => (
            <AreaName
              key={area.key}
              area={area}
              title={quest.title}
              moves={moves}
              isChosen={quest.id === chosenId}
              onPress={(event) => isClick(event) && onPress(quest.id)}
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

interface QuestPinsProps extends Pick<QuestMarksProps, 'groups' | 'isClick' | 'onPress'> {
  /** All that lead to one spot. */
  pins: readonly (QuestOnMap['pins'][number] & Pick<QuestOnMap, 'quest'>)[]
  group: RecordGroup | undefined
  chosenId: string
  follow: string | undefined
}

/** Above what is there: one quest with its title, or the number of several. */
function QuestPins({ pins, group, groups, chosenId, follow, isClick, onPress }: QuestPinsProps) {
  const [first] = pins
  // The hooks must run before the early return below, hence a made-up position for an empty list.
  const place = usePlaceAt<HTMLDivElement>(first ?? { x: 0, y: 0 })
  useCrowded(place, group, groups)
  if (!first) return null
  // One followed or chosen quest is enough to mark the whole spot, even when the button shows just
  // a number.
  const isSought = pins.some(({ quest: { id } }) => id === chosenId || id === follow)
  // `as const` keeps the type as the literal "button", which the props of both buttons need.
  const look = { type: 'button', className: clsx('quest-pin', isSought && 'is-sought') } as const
  return (
    <div ref={place} className="quest-pins" style={blockSize(group)}>
      {pins.length === 1 ? (
        <>
          <button
            {...look}
            aria-label={pinName(first)}
            aria-pressed={first.quest.id === chosenId}
            title={first.label || first.quest.title}
            onClick={(event) => isClick(event) && onPress(first.quest.id)}
          />
          <span className="map-spot-name" aria-hidden>
            {first.quest.title}
          </span>
        </>
      ) : (
        <QuestList {...{ group, pins, follow, onPress }}>
          <button
            {...look}
            aria-label={countOf(pins.length, 'quest')}
            title={countOf(pins.length, 'quest leads here', 'quests lead here')}
            onClick={(event) => !isClick(event) && event.preventDefault()}
          >
            <span>{pins.length}</span>
          </button>
        </QuestList>
      )}
    </div>
  )
}

/**
 * A label that merely repeats the title is left out, so that it isn't read aloud twice.
 */
const pinName = ({ quest: { title }, label }: QuestPinsProps['pins'][number]) =>
  `Quest: ${title}${label === title ? '' : ` · ${label}`}`

interface QuestListProps extends Pick<QuestPinsProps, 'group' | 'pins' | 'follow' | 'onPress'> {
  /** The button that opens it. */
  children: ReactNode
}

/** The quests of one spot by title, beside it; on a phone in the lower half. */
function QuestList({ group, pins, follow, onPress, children }: QuestListProps) {
  const container = useContext(PortalContainerContext)
  // Held here and not left to the popover, because pressing a title has to close the list as well.
  const [isOpen, setOpen] = useState(false)
  const list = useRef<HTMLUListElement>(null)
  // A spot without a named group gets the general title.
  const title = group?.name === undefined ? 'Quests here' : `Quests at ${group.name}`
  return (
    <Popover.Root open={isOpen} onOpenChange={setOpen}>
      <Popover.Trigger asChild>{children}</Popover.Trigger>
      <Popover.Portal container={container}>
        <Popover.Content
          className="quest-titles"
          data-tone="paper"
          aria-label={title}
          side="right"
          align="start"
          // Past half of the strip below the button.
          sideOffset={Math.max(80, 24 * (group?.icons.length ?? 0) - 8)}
          collisionPadding={8}
          onOpenAutoFocus={(event) => {
            // By default the focus would go to the first control, the close button in the header.
            // It goes to the first quest instead.
            event.preventDefault()
            list.current?.querySelector('button')?.focus()
          }}
          {...apartFromMap}
        >
          <header>
            <h2 className="subheading">{title}</h2>
            <Popover.Close asChild>
              <IconButton label="Close">
                <X className="ico" aria-hidden />
              </IconButton>
            </Popover.Close>
          </header>
          <ul ref={list}>
            {pins.map((pin) => (
              <li key={pin.key}>
                <button
                  type="button"
                  aria-label={pinName(pin)}
                  onClick={() => {
                    // Closes the list before the quest is reported, so it doesn't stay open over
                    // what the parent then shows.
                    setOpen(false)
                    onPress(pin.quest.id)
                  }}
                >
                  <span className="font-semibold">{pin.quest.title}</span>
                  {pin.quest.id === follow && <span className="small hint">followed</span>}
                </button>
              </li>
            ))}
          </ul>
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  )
}

/**
 * Stops the bubbling but not the default action, so buttons and scrolling in the list still work.
 */
const keep = (event: SyntheticEvent) => event.stopPropagation()

/** React hands on to the map what happens in the list, as if it lay in it: the map would move under it. */
const apartFromMap = {
  onPointerDown: keep,
  onPointerMove: keep,
  onPointerUp: keep,
  onClick: keep,
  onKeyDown: keep,
  onFocus: keep,
  onContextMenu: keep,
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
      // A pending move wins over the stored area, so the name travels with its circle during a
      // drag.
      const { x, y, r } = moves.read().get(area.key) ?? area
      // The radius is a share of the width, also when it is taken off the height. On 1000 by 500
      // with the centre at 0.5, 0.5 and a radius of 0.1, the name stands at 500, 250 - 100 = 150.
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
  // Falsy until the map is placed, is the one asked for and lists the quest. Until then the
  // request stays stored, so it survives a change of map.
  const found = isPlaced && asked?.mapId === mapId && list.find(({ quest }) => quest.id === asked.questId)
  const show = useEffectEvent(() => {
    // Also ends the second run, which follows when the request is cleared below.
    if (!found) return
    // Cleared before the camera moves: a request is met once, and later changes of the list don't
    // pull the map back.
    sought.write(undefined)
    const view = camera.read()
    // Turns a share of the width into one of the height. On 1000 by 500 it is 2, so a radius of
    // 0.1 reaches 0.2 of the height, 100 pixels both ways.
    const tall = view.fitted.width / view.fitted.height
    // Two opposite corners of the square around each circle are enough to frame it. They are cut
    // off at the picture's edge, so no empty space beyond it is brought into view.
    const corners = found.areas.flatMap(({ x, y, r }) => [
      { x: Math.max(0, x - r), y: Math.max(0, y - r * tall) },
      { x: Math.min(1, x + r), y: Math.min(1, y + r * tall) },
    ])
    camera.move(framePoints(view, [...found.pins, ...corners], roomBesidePanel(view, isPhone), 44, 3))
  })
  // Runs again when either the request or the quest it found changes, as the two may arrive in any
  // order.
  useEffect(() => show(), [asked, found])
}
