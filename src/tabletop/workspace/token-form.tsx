/*
 * Lets the DM add, move, relink, rename or remove a combat token. TokenForm finds the selected
 * token and remounts TokenFields when it changes, so one token's fields don't carry over to
 * another. The destination comes from a tap, else from typed numbers, else from where the token
 * stands or a free square. Typing clears the tap, since a tap outranks what was typed. Submitting
 * turns draft and destination into one map-token command that carries the token before and after.
 */
import { useEffect, useRef } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { sameShapePlacement } from '#model/rules/maps/formation.ts'
import { type GridSquare, gridFeetBetween, gridSquareAt } from '#model/rules/maps/measure.ts'
import { firstFreeSquare, occupiedSquares } from '#model/rules/maps/tokens.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionButton, WorldActionForm } from '#shell/world-action-form.tsx'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { EncounterRoster } from './encounter-roster.tsx'

interface TokenFormProps {
  map: MapRecord
  grid: MapGrid
  table: CampaignTable
  /** Where the DM tapped the map. */
  point: MapPoint | undefined
  /** The selected token's id; empty for a new one. */
  selected: string
  select: (tokenId: string) => void
  /** Lets the DM tap the map. */
  begin: () => void
  /** Forgets the tapped point. */
  done: () => void
}

/** Puts a token on the map, moves one to a square, or says whom it stands for. */
export function TokenForm(props: TokenFormProps) {
  const { map, grid, selected, select } = props
  const { tokens = [] } = map
  // An empty id, or that of a token that is gone, finds nothing, and the form then offers a new
  // token.
  const token = findById(tokens, selected)
  // Squares count from 0 in the record and from 1 on screen: column 4, row 0 reads as "5, 1".
  const options = tokens.map(({ id, label, column, row, visibility }) => ({
    value: id,
    label: `${label} · ${column + 1}, ${row + 1}${visibility === 'dm' ? ' (DM only)' : ''}`,
  }))
  return (
    <div className="map-forms">
      <p className="small hint">
        {grid.columns} × {grid.rows} tiles · {grid.feetPerTile} ft per tile. Select a token, choose its destination on
        the map or enter a column and row, then record the move.
      </p>
      <SearchSelectField
        label="Combat token"
        value={token?.id ?? ''}
        options={[{ value: '', label: 'New token' }, ...options]}
        onChange={select}
      />
      <TokenFields key={token?.id} token={token} {...props} />
    </div>
  )
}

/**
 * What the DM has written but not saved. The link is "character:id" or "ship:id", and empty for a
 * token that stands for nobody on record.
 */
interface WrittenToken {
  link: string
  label: string
  isHidden: boolean
  /** Where it shall stand, once somebody types that. */
  square?: GridSquare | undefined
}

function TokenFields({
  map,
  grid,
  table,
  point,
  begin,
  done,
  token,
}: TokenFormProps & { token: MapToken | undefined }) {
  // Built in the same form as the values of linkOptions, so that the select finds the current link
  // among its options.
  const link = token?.entityId === undefined ? '' : `${token.kind}:${token.entityId}`
  // The form name holds the token's id, which gives each token on a map a draft of its own. A
  // tapped point isn't part of the draft; isHolding reports it for an existing token.
  const edit = useDraft<WrittenToken>({
    form: `combat-token/${map.id}/${token?.id ?? 'new'}`,
    subject: 'combat token',
    stored: token && { link, label: token.label, isHidden: token.visibility === 'dm' },
    blank: () => ({ link: '', label: '', isHidden: false }),
    isHolding: token !== undefined && point !== undefined,
  })
  const { link: chosenLink, label, isHidden, square: typed } = edit.draft
  // A new token is offered the first free square, worked out again on each render, so the offer
  // follows the tokens already placed. Column 0, row 0 stands in when no free square is found.
  const start = token ?? firstFreeSquare(grid, occupiedSquares(map.tokens ?? []), 1) ?? { column: 0, row: 0 }
  // Copies just the two numbers, because start may be a whole token. Submit spreads the square
  // last, and a whole token there would put the old label and visibility back over the new ones.
  const chosen = typed ?? { column: start.column, row: start.row }
  // A tap outside the grid leaves this undefined even if a square was typed. The error line shows
  // then, while the number fields fall back on chosen.
  const square = point ? gridSquareAt(grid, point) : chosen
  const links = linkOptions(table)
  const isMoved = chosen.column !== start.column || chosen.row !== start.row
  const form = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // On a phone, the panel ends above it: nothing would seem to come of the tap.
    if (point) form.current?.scrollIntoView({ block: 'nearest' })
  }, [point])
  const type = (change: Partial<GridSquare>) => {
    // Starts from the square in view, so changing one number keeps the other. After a tap on
    // column 4, row 2 (from 0), typing 7 as the column drafts column 6, row 2.
    edit.change({ square: { ...(square ?? chosen), ...change } })
    // The tapped point has to go, or it would outrank the number that was just typed.
    done()
  }
  const submit = (): DeviceCommand => {
    // Refuses a tap outside the grid rather than quietly saving the typed or current square
    // instead.
    must(square, 'Choose a destination inside the grid.')
    const known = links.find(({ value }) => value === chosenLink)
    // A blank label takes the name of the link, then the token's former label, then "Token".
    // Linked to a ship named Gull, it becomes "Ship · Gull".
    const name = label.trim() || (known?.label ?? token?.label ?? 'Token')
    // The old kind and entityId are taken out because standsFor gives no entityId for an unlinked
    // token; left in rest, the former link would survive its removal.
    const { kind: _k, entityId: _e, ...rest } = token ?? { id: randomId() }
    const named: MapToken = {
      ...rest,
      ...standsFor(chosenLink, token),
      label: name,
      visibility: isHidden ? 'dm' : 'party',
      ...square,
    }
    // One that stands between squares stays there while only its name changes.
    const stays = token && square.column === token.column && square.row === token.row
    // If the placement returns no token, the one built above is sent as it is.
    const [next = named] = stays ? [named] : sameShapePlacement(grid, [named], square).tokens
    // A null before marks a new token, just as a null token in the remove button below marks a
    // removal.
    return { kind: 'map-token', mapId: map.id, grid, tokenId: next.id, before: token ?? null, token: next }
  }
  const crew = token?.kind === 'ship' ? crewOf(table, token.entityId) : []
  return (
    <>
      <Button variant="outline" className="justify-self-start" onClick={begin}>
        {token ? 'Choose token destination' : 'Choose new token tile'}
      </Button>
      {point && !square && <ErrorLine>Choose a tile inside the grid rectangle.</ErrorLine>}
      {token && square && (point || isMoved) && (
        <p role="status">
          Move {token.label} to column {square.column + 1}, row {square.row + 1} ·{' '}
          {Math.round(gridFeetBetween(grid, token, square) * 100) / 100} ft.
          {crew.length > 0 && ` Aboard: ${crew.join(', ')}.`}
        </p>
      )}
      <div ref={form}>
        <WorldActionForm
          label={token ? 'Save token move' : 'Add combat token'}
          variant="secondary"
          edit={edit}
          submit={submit}
          onDone={() => {
            // With the tap forgotten, the next new token is offered a free square again instead of
            // the one just used.
            done()
            // Where it was sent is where it stands, until somebody moves it again. The next one is as secret.
            edit.settle(token ? { ...edit.draft, square: undefined } : { link: '', label: '', isHidden })
          }}
        >
          <div className="map-numbers">
            <NumberField
              label="Token column"
              min={1}
              max={grid.columns}
              value={(square ?? chosen).column + 1}
              onChange={(column) => type({ column: column - 1 })}
            />
            <NumberField
              label="Token row"
              min={1}
              max={grid.rows}
              value={(square ?? chosen).row + 1}
              onChange={(row) => type({ row: row - 1 })}
            />
          </div>
          <SearchSelectField
            label="Character / ship link"
            {...edit.field('link')}
            options={[{ value: '', label: 'Custom / encounter token' }, ...links]}
          />
          <TextField label="Token label" maxLength={160} {...edit.field('label')} />
          <CheckboxRow label="DM-only token" {...edit.tick('isHidden')} />
        </WorldActionForm>
      </div>
      {token && (
        <WorldActionButton
          input={{ kind: 'map-token', mapId: map.id, grid, tokenId: token.id, before: token, token: null }}
        >
          Remove selected token
        </WorldActionButton>
      )}
      <EncounterRoster map={map} table={table} />
      <p className="small hint">
        Combat token placement is controlled by the DM and shared through campaign actions. It does not change party
        membership, ship boarding, campaign location or voyage progress.
      </p>
    </>
  )
}

/** A creature of an encounter stays one until it is linked to somebody else. */
function standsFor(link: string, token: MapToken | undefined): Pick<MapToken, 'kind' | 'entityId'> {
  // Splits at the first colon, so an id with colons stays whole: "ship:a:b" gives the ship "a:b".
  // An empty link has no colon and falls through to the unlinked kinds.
  const colon = link.indexOf(':')
  if (colon > 0) return { kind: link.startsWith('ship:') ? 'ship' : 'character', entityId: link.slice(colon + 1) }
  return { kind: token?.kind === 'creature' ? 'creature' : 'other' }
}

/**
 * The prefix of each value is what standsFor reads back, so the two must change together.
 */
function linkOptions(table: CampaignTable) {
  const { holdings, journal } = table
  const characters = pursesToChoose(table)
    .filter(({ kind }) => kind === 'character')
    .map(({ id, name }) => ({ value: `character:${id}`, label: name }))
  // A vessel whose holding isn't found is listed under its property id, and so can still be
  // linked.
  const ships = readFleet(journal.fleet).vessels.map(({ propertyId }) => ({
    value: `ship:${propertyId}`,
    label: `Ship · ${findById(holdings, propertyId)?.name ?? propertyId}`,
  }))
  return [...characters, ...ships]
}

/**
 * Names those aboard for the move message. Somebody whose purse isn't found still counts, as "Crew
 * member".
 */
function crewOf({ purses, journal }: CampaignTable, propertyId: string | undefined): string[] {
  const aboard = readFleet(journal.fleet).aboard.filter((entry) => entry.propertyId === propertyId)
  return aboard.map(({ purseId }) => findById(purses, purseId)?.name ?? 'Crew member')
}
