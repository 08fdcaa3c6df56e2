import { useEffect, useMemo, useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings, type TabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { sendCommand } from '#ledger/run.ts'
import { failureText } from '#platform/failure-text.ts'
import { getSnapshot, showNewest } from '#ledger/snapshot.ts'
import { askingToStay } from '#platform/saves.ts'
import { createStore, type Store, useStored } from '#platform/store.ts'
import { assertSeatContext, captureSeatContext } from '#storage/device/room/seat-context.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'

/*
 * Who paints, or opens one door after the other, waits for nothing: each change shows at once, and is stored in its turn.
 */

export interface SceneChange {
  /**
   * The settings as they will be; what it throws refuses the change. While it is being stored it is told for which settings
   * it was sent: those that it gets may hold it already, and then it must change nothing.
   */
  apply: (settings: TabletopSettings, sentFor?: TabletopSettings) => TabletopSettings
  /** Made for the map as it is when the change's turn comes. */
  command: (map: MapRecord) => DeviceCommand
  /** It wasn't stored, and no longer shows. */
  onRefused?: (() => void) | undefined
}

interface WaitingChange extends SceneChange {
  mapId: string
  /** Who made it, and in which campaign. */
  begun: ReturnType<typeof captureSeatContext>
  sentFor?: TabletopSettings
}

const refusal = 'The map action couldn’t be completed.'
/** Somebody else may change the same map in between. */
const mostTries = 3

const currentMap = (mapId: string) => findById(readWorld(getSnapshot().table?.journal.world).maps, mapId)

/** It lives on until everything is stored, even when the map is left before. */
function createChangeQueue() {
  const waiting = createStore<readonly WaitingChange[]>([])
  const error = createStore('')
  let isRunning = false

  const send = async (change: WaitingChange, triesLeft = mostTries): Promise<void> => {
    const map = currentMap(change.mapId)
    if (!map) return undefined
    waiting.write([{ ...change, sentFor: mapTabletopSettings(map) }, ...waiting.read().slice(1)])
    try {
      assertSeatContext(change.begun)
      await sendCommand(change.command(map))
      return undefined
    } catch (fault) {
      await showNewest().catch(() => undefined)
      if (triesLeft > 1 && currentMap(change.mapId)?.tabletop !== map.tabletop) return send(change, triesLeft - 1)
      error.write(failureText(fault, refusal))
      return change.onRefused?.()
    }
  }
  const run = async () => {
    if (isRunning) return
    isRunning = true
    for (let [next] = waiting.read(); next; [next] = waiting.read()) {
      await send(next)
      waiting.write(waiting.read().slice(1))
    }
    isRunning = false
  }
  return {
    waiting,
    error,
    add: (change: WaitingChange) => {
      waiting.write([...waiting.read(), change])
      void askingToStay(run)
    },
  }
}

export interface SceneChanges {
  /** How the map is played on, with every change that is on its way. */
  scene: TabletopSettings
  /** False when it was refused at once. */
  change: (change: SceneChange) => boolean
  error: Store<string>
}

export function useSceneChanges({ id: mapId, tabletop }: MapRecord): SceneChanges {
  const [{ waiting, error, add }] = useState(createChangeQueue)
  const changes = useStored(waiting)
  // What was refused on one map is no news on the next.
  useEffect(() => () => error.write(''), [mapId, error])
  const scene = useMemo(
    () => changes.filter((each) => each.mapId === mapId).reduce(applied, mapTabletopSettings({ tabletop })),
    [changes, mapId, tabletop],
  )
  return {
    scene,
    error,
    change(next) {
      try {
        next.apply(scene)
      } catch (fault) {
        error.write(failureText(fault, refusal))
        return false
      }
      error.write('')
      add({ ...next, mapId, begun: captureSeatContext() })
      return true
    },
  }
}

/** What somebody else changed may leave a change without sense: its command is refused then. */
function applied(settings: TabletopSettings, { apply, sentFor }: WaitingChange): TabletopSettings {
  try {
    return apply(settings, sentFor)
  } catch {
    return settings
  }
}

/** A change of the settings themselves, such as another wall; done twice, it comes to the same. */
export function settingsChange(apply: (settings: TabletopSettings) => TabletopSettings): SceneChange {
  return {
    apply: (settings) => apply(settings),
    command: (map) => ({
      kind: 'map-tabletop',
      mapId: map.id,
      before: map.tabletop ?? null,
      settings: apply(mapTabletopSettings(map)),
    }),
  }
}

/** The list with one item more, which it may hold already. */
export function withItem<Item extends { id: string }>(items: readonly Item[], item: Item): Item[] {
  return [...items.filter(({ id }) => id !== item.id), item]
}
