/*
 * Shows the column and row of one token as editable numbers and sends the move to the square
 * typed. The fields count from 1 while the model counts from 0, so 1 is added on the way in and
 * taken off on the way out. The typed numbers are kept with the token they were typed for, and
 * they give way to the token's own square once it has moved.
 */
import { useState } from 'react'
import type { MapGrid } from '#model/records/world/map-grid.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import { sameShapePlacement } from '#model/rules/maps/formation.ts'
import { squarePosition } from '#model/rules/maps/token-squares.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import type { Toolbox } from '../tools/toolbox.ts'

interface ExactMoveProps {
  grid: MapGrid
  token: MapToken
  tools: Pick<Toolbox, 'busy' | 'moving'>
}

/** Moves a token to a square by its numbers. */
export function ExactMove({ grid, token, tools }: ExactMoveProps) {
  const { column, row } = token
  // The token at column 4 shows 5. If 9 is typed and the token then moves to column 6, the field
  // shows 7 and the 9 no longer counts.
  const [typed, setTyped] = useState({ from: token, column: column + 1, row: row + 1 })
  // What was typed was about where the token stood then.
  const isStill = typed.from.column === column && typed.from.row === row
  const to = isStill ? typed : { from: token, column: column + 1, row: row + 1 }
  const move = () => {
    // If the placement returns no token, the present one stands in, so before and after name the
    // same square.
    const [moved = token] = sameShapePlacement(grid, [token], { column: to.column - 1, row: to.row - 1 }).tokens
    tools.moving.send([{ tokenId: token.id, before: squarePosition(token), after: squarePosition(moved) }])
  }
  return (
    <Form className="map-exact" onSend={move}>
      <NumberField
        label="Column"
        min={1}
        max={grid.columns}
        value={to.column}
        onChange={(next) => setTyped({ ...to, column: next })}
      />
      <NumberField
        label="Row"
        min={1}
        max={grid.rows}
        value={to.row}
        onChange={(next) => setTyped({ ...to, row: next })}
      />
      <Button type="submit" variant="secondary" disabled={tools.busy}>
        Move to exact position
      </Button>
    </Form>
  )
}
