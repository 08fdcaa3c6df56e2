/*
 * Draws the side panel for the selected tokens: a head with a link, the DM's controls, a move by
 * numbers and the list of tokens to select. Selection and waiting moves come from the toolbox,
 * while the panel itself keeps only the ids of tokens with unsaved edits. TokenControls reports
 * into that list, and the list decides which forms stay mounted, what the parent is told and how
 * the panel closes. Players get a narrower panel, since tokens not shared with the party are
 * filtered out before anything else is worked out.
 */
import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { tokenCombatKey } from '#model/rules/maps/map-combat.ts'
import { approvalMoveAllowed, canPlayerMoveToken } from '#model/rules/maps/movement.ts'
import { tokenImagePoint } from '#model/rules/maps/tokens.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { characterSheetHref } from '#shell/links/anchors.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { isOpenTo } from '#shell/links/is-open-to.ts'
import type { Seat } from '#storage/device/seat.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { Person } from '#ui/icons/person.tsx'
import { SidePanel } from '../frame/side-panel.tsx'
import type { GridMode } from '../grid-mode/use-grid-mode.tsx'
import { recordHref } from '../record-href.ts'
import type { Toolbox } from '../tools/toolbox.ts'
import { ExactMove } from './exact-move.tsx'
import { TokenControls } from './token-controls.tsx'
import './inspector.css'

interface MapInspectorProps {
  map: MapRecord
  table: CampaignTable
  seat: Seat
  tools: Toolbox
  gridMode: GridMode
  /** A token is looked at. */
  onShow: (point: MapPoint) => void
  onClose: () => void
  /** Told whether something here isn't saved yet. */
  onEdited: (isEdited: boolean) => void
  /** Lets the DM choose more tokens on the map. */
  onSelectMore: () => void
  /** Leads to all that can be set of the map. */
  onSettings: () => void
}

/** Tells of the selected tokens, and lets the DM change one. */
export function MapInspector({ map, table, seat, tools, gridMode, onClose, ...props }: MapInspectorProps) {
  const { selection, busy } = tools
  const { moves, ignoresWalls, setIgnoresWalls, send } = tools.moving
  // The snapshot is a boolean, so a change in the queue redraws the panel only when it turns empty
  // or stops being empty. The retry button reads the queue itself when pressed and so sends what
  // is waiting at that moment.
  const isWaiting = useSyncExternalStore(moves.subscribe, () => moves.read().length > 0)
  const isDm = seat.role === 'dm'
  // Everything below works from this list, including the count and the labels. A hidden token
  // whose id is still selected therefore doesn't reach a player's panel.
  const tokens = (map.tokens ?? []).filter(({ visibility }) => isDm || visibility === 'party')
  const chosen = tokens.filter(({ id }) => selection.ids.includes(id))
  // This is the first chosen token in the order of the map, even when several are chosen. Whatever
  // concerns a single token must also check that exactly one is chosen, as isAlone does.
  const [only] = chosen
  const isAlone = (token: MapToken) => token === only && chosen.length === 1
  // Holds the ids of tokens whose controls have unsaved changes. Their forms stay mounted but
  // hidden when another token is chosen. Each report first removes the id and then adds it again
  // if dirty, so no id stands here twice.
  const [edited, setEdited] = useState<readonly string[]>([])
  const tellEdited = useEffectEvent(props.onEdited)
  // The cleanup takes the warning back when the panel goes away; otherwise the parent would go on
  // believing that something is unsaved. It also runs between two counts: going from 1 to 2 tells
  // false and then true.
  useEffect(() => {
    tellEdited(edited.length > 0)
    return () => tellEdited(false)
  }, [edited.length])
  const show = useEffectEvent(() => {
    if (only && map.grid) props.onShow(tokenImagePoint(map.grid, only))
  })
  // Depends on the id alone, so the view is asked to show a token when another becomes the first
  // chosen, but not each time the same token moves or is edited.
  useEffect(() => show(), [only?.id])
  // Either rule is enough: a move that the seat may make itself, or one that is allowed by way of
  // approval.
  const isMovable = (token: MapToken) =>
    [canPlayerMoveToken, approvalMoveAllowed].some((allows) => allows(table, map, token, seat))
  // Is false for players, which renders nothing. It is placed beside the retry button while a move
  // waits and further down otherwise, so the checkbox never appears twice.
  const override = isDm && (
    <CheckboxRow label="DM override configured movement barriers" checked={ignoresWalls} onChange={setIgnoresWalls} />
  )
  // With unsaved edits, closing goes through runWithContextGuard; without them onClose runs at
  // once.
  return (
    <SidePanel
      id="map-inspector"
      title="Map inspector"
      closeLabel="Close inspector"
      onClose={() => (edited.length > 0 ? runWithContextGuard(onClose) : onClose())}
    >
      <div className="map-inspector">
        {only && chosen.length === 1 && <TokenHead token={only} table={table} seat={seat} />}
        {chosen.length > 1 && (
          <p>
            {chosen.length} selected · {chosen.map(({ label }) => label).join(', ')}
          </p>
        )}
        {chosen.length === 0 && (
          <p className="hint">Select a token or record to inspect it. Map settings remain available below.</p>
        )}
        {isWaiting && (
          <>
            <Button disabled={busy} onClick={() => send(moves.read())}>
              Retry / confirm previewed move
            </Button>
            {override}
          </>
        )}
        {tokens.map(
          (token) =>
            map.grid &&
            isDm &&
            (isAlone(token) || edited.includes(token.id)) && (
              // What was edited waits, out of sight, until its token is chosen again.
              <div key={token.id} hidden={!isAlone(token)}>
                <TokenControls
                  {...{ map, token, table, gridMode }}
                  grid={map.grid}
                  onDirty={(isDirty) =>
                    setEdited((ids) => [...ids.filter((id) => id !== token.id), ...(isDirty ? [token.id] : [])])
                  }
                />
              </div>
            ),
        )}
        {only && chosen.length === 1 && map.grid && isMovable(only) && (
          <ExactMove key={only.id} grid={map.grid} token={only} tools={tools} />
        )}
        {chosen.length > 0 && !isWaiting && override}
        {tokens.length > 0 && map.grid && (
          <FoldSection title={`Tokens (${tokens.length})`} hint="Choose which are selected">
            {isDm && (
              <Button variant="secondary" onClick={props.onSelectMore}>
                Select more tokens
              </Button>
            )}
            {tokens.map(({ id, label, locked }) => (
              <CheckboxRow
                key={id}
                label={locked ? `${label} · locked` : label}
                checked={selection.ids.includes(id)}
                onChange={() => selection.choose(id, true)}
              />
            ))}
          </FoldSection>
        )}
        <Button variant="outline" className="justify-self-start" onClick={props.onSettings}>
          Map settings
        </Button>
        {isDm && <ArrowLink href="/encounters">Open encounters</ArrowLink>}
        <p className="small hint">
          Token moves and tools never grant loot, move wealth, change boarding or advance campaign time.
        </p>
      </div>
    </SidePanel>
  )
}

/** Whom a token stands for, with the way there. */
function TokenHead({ token, table, seat }: { token: MapToken; table: CampaignTable; seat: Seat }) {
  const { kind, label, entityId = '', visibility, locked } = token
  const purse = findById(table.purses, entityId)
  // The name of the linked purse or holding comes before the token's own label, so a renamed
  // record shows here even if the label is older. The label serves tokens that have neither.
  const name = purse?.name ?? findById(table.holdings, entityId)?.name ?? label
  const href = useTokenHref(token, table, seat)
  return (
    <header className="map-token-head">
      {kind === 'character' && <Person name={name} portrait={purse?.portrait} />}
      <div>
        <h3 className="name">{name}</h3>
        <p className="small hint">
          {visibility === 'dm' ? 'DM only' : 'Shared token'}
          {locked && ' · locked for players'}
        </p>
      </div>
      {href && (
        <ArrowLink href={href} state={{ combatantId: tokenCombatKey(token) }}>
          Open linked {kind === 'creature' ? 'encounter' : kind}
        </ArrowLink>
      )}
    </header>
  )
}

/**
 * Chooses the link by kind of token and by seat. The order matters: a player's own character must
 * be caught first, or it would fall to the general record link below. Without a result the head
 * shows no link.
 */
function useTokenHref(
  { kind, entityId = '', encounterId }: MapToken,
  table: CampaignTable,
  seat: Seat,
): string | undefined {
  // Players roll from their sheet.
  if (kind === 'character' && seat.role === 'player' && seat.purseIds.includes(entityId))
    return characterSheetHref(entityId)
  // Ships are looked up as property, so the kind is translated before recordHref is asked. A
  // character that isn't the player's own also ends up here.
  if (kind === 'character' || kind === 'ship') {
    return recordHref(table, { reference: { kind: kind === 'ship' ? 'property' : kind, id: entityId } }, seat)
  }
  // The address is built first because isOpenTo judges an address. A token without an encounter
  // gets no link, nor does a seat to which that address isn't open.
  const href = `/encounters?encounter=${encodeURIComponent(encounterId ?? '')}`
  return encounterId !== undefined && isOpenTo(href, seat.role === 'dm') ? href : undefined
}
