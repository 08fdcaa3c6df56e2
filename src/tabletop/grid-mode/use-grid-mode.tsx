/*
 * Turns grid mode on or off for one map and holds which way of lining up is being chosen. `set`
 * saves at once unless grid mode goes on while tokens stand between squares; then it opens the
 * dialog, whose answer becomes one command: token moves, a shifted grid, or just the setting. Each
 * of these goes through `turn`, which closes the dialog and tells the outcome when `send` reports
 * back. The two Undo functions read the map anew when they are pressed.
 */
import { type ReactNode, useState } from 'react'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { findById } from '#model/base/index-of-id.ts'
import { refuse } from '#model/base/refusal.ts'
import { countOf } from '#model/base/text.ts'
import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { squarePosition } from '#model/rules/maps/token-squares.ts'
import { alignGridUnderTokens, rebaseGridSnap } from '#model/rules/maps/grid-mode.ts'
import { tokenOffsetsCanonical, tokenSquare } from '#model/rules/maps/tokens.ts'
import { reportCommand, reportFailure, runCommand, tellOutcome } from '#ledger/run.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { dialogOnPress } from '#ui/dialogs/dialog-on-press.tsx'
import type { WayToLineUp } from './grid-mode-dialog.tsx'

/**
 * The dialog's code comes through a dynamic import. The static import above takes only a type;
 * importing a value there would load the dialog together with this module.
 */
const GridModeDialog = dialogOnPress(async () => (await import('./grid-mode-dialog.tsx')).GridModeDialog)

export interface GridMode {
  isOn: boolean
  isBusy: boolean
  set: (on: boolean) => void
  dialog: ReactNode
}

/** Tokens stand on squares, or move freely. Turned on, the DM says what happens to those between the squares. */
export function useGridMode(map: MapRecord, isOff: boolean): GridMode {
  const { send, ...form } = useCommandForm({ done: '', failed: 'Grid mode could not be changed.' })
  // The map's id is kept with the choice, so a dialog opened for one map doesn't show on another
  // when `map` changes.
  const [chosen, choose] = useState<{ mapId: string; way: WayToLineUp }>()
  const { grid, tokens = [] } = map
  // Worked out in each render, so the count in an open dialog follows the tokens of the current
  // `map`.
  const between = tokens.filter((token) => !tokenOffsetsCanonical(token))
  const count = countOf(between.length, 'token')
  const close = () => choose(undefined)

  /** Sends a change; the dialog stays until it worked. */
  const turn = (build: () => DeviceCommand, text: string, undo?: () => void) =>
    void send(build, (outcome) => {
      close()
      tellOutcome(outcome, text, undo && { undo })
    })
  const save = (snap: boolean, text: string) =>
    turn(
      () => ({ kind: 'map-tabletop', mapId: map.id, before: map.tabletop ?? null, settings: withSnap(map, snap) }),
      text,
    )

  const snapTokens = (squares: MapGrid) => {
    // Built once, outside the builder, so that Undo reverses exactly the moves that were sent.
    const command = snapCommand(map, squares, between)
    turn(
      () => command,
      `Grid mode on · ${count} snapped`,
      () => undoSnap(command),
    )
  }
  const alignGrid = (squares: MapGrid) => {
    // Undefined when no shift was found. `refuse` is then called inside the builder, so the
    // refusal arises within `send` and not in the press handler.
    const aligned = alignedMap(map, squares)
    const refusal = "The grid can't shift under these tokens without leaving the map art. Snap the tokens instead."
    turn(
      () => ({ kind: 'map-save', mapId: map.id, before: map, map: aligned ?? refuse(refusal) }),
      'Grid mode on · grid aligned under the tokens',
      () => aligned && undoAlignment(map, aligned),
    )
  }

  // The check of `grid` also narrows its type for `onConfirm`, which needs squares to work with.
  const isOpen = chosen?.mapId === map.id && grid !== undefined
  return {
    isOn: mapTabletopSettings(map).snap,
    isBusy: isOff || form.isBusy,
    set(on) {
      if (isOff || !grid) return
      // With three tokens between squares, turning on opens the dialog with `snap` chosen and
      // saves nothing yet. With none, and whenever grid mode goes off, the setting is saved
      // directly.
      if (on && between.length > 0) choose({ mapId: map.id, way: 'snap' })
      else save(on, on ? 'Grid mode on' : 'Grid mode off · tokens stay where they are')
    },
    dialog: isOpen && (
      <GridModeDialog
        count={between.length}
        way={chosen.way}
        choose={(way) => choose({ mapId: map.id, way })}
        isBusy={isOff || form.isBusy}
        error={form.error}
        onConfirm={() => (chosen.way === 'snap' ? snapTokens(grid) : alignGrid(grid))}
        onJustTurnOn={() => save(true, 'Grid mode on · tokens left as they are')}
        onClose={close}
      />
    ),
  }
}

/**
 * Keeps the map's other settings and replaces `snap` alone.
 */
const withSnap = (map: MapRecord, snap: boolean) => ({ ...mapTabletopSettings(map), snap })

type SnapCommand = Extract<DeviceCommand, { kind: 'map-grid-snap' }>

function snapCommand(map: MapRecord, grid: MapGrid, tokens: readonly MapToken[]): SnapCommand {
  // Each move carries the old position as well as the new one; `undoSnap` relies on both.
  return {
    kind: 'map-grid-snap',
    mapId: map.id,
    grid: canonicalJson(grid),
    before: map.tabletop ?? null,
    snap: true,
    moves: tokens.map((token) => ({
      tokenId: token.id,
      before: squarePosition(token),
      after: tokenSquare(grid, token),
    })),
  }
}

/** The map as it is by now: an Undo may be pressed much later. */
function currentMap(mapId: string): MapRecord | undefined {
  return findById(readWorld(getSnapshot().table?.journal.world).maps, mapId)
}

function undoSnap({ moves, ...snapped }: SnapCommand): void {
  // A move from A to B becomes one from B to A, so `before` now names the square the snap had put
  // the token on.
  const back = moves.map(({ tokenId, before, after }) => ({ tokenId, before: after, after: before }))
  // The settings may have changed since, so `before` comes from the present map. The command below
  // sends `snap` as false, so Undo turns grid mode off along with moving the tokens.
  const before = currentMap(snapped.mapId)?.tabletop ?? null
  void reportCommand({ ...snapped, before, snap: false, moves: back }, {})
}

function alignedMap(map: MapRecord, grid: MapGrid): MapRecord | undefined {
  // A missing result is passed on as undefined, and the caller turns it into a refusal.
  const aligned = alignGridUnderTokens(grid, map.tokens ?? [])
  return aligned && { ...map, ...aligned, tabletop: withSnap(map, true) }
}

function undoAlignment(earlier: MapRecord, aligned: MapRecord): void {
  const now = currentMap(earlier.id)
  // The present map, the aligned one and the earlier one go in together, for the map may have
  // changed since. If the map is gone or nothing comes back, the refusal below is reported and
  // nothing is saved.
  const back = now && rebaseGridSnap(now, aligned, earlier)
  void reportFailure(async () => {
    const map = back ?? refuse('The map changed since; undo not available.')
    await runCommand({ kind: 'map-save', mapId: map.id, before: now ?? null, map })
  })
}
