import { createContext, useContext } from 'react'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import type { RollRequest } from '#model/records/characters/character-roll.ts'
import { Button } from '#ui/controls/button.tsx'

/** The sheet that is rolled from, and what is told of each roll. */
export const RollingContext = createContext<{ open: OpenSheet; onRoll: (text: string) => void } | undefined>(undefined)

interface SheetRollProps {
  label: string
  kind: RollRequest['kind']
  /** Which ability, skill or row is meant. */
  of?: string | number
  /** In a list: the modifier stands in a column before the name. */
  line?: boolean
}

export function SheetRoll({ label }: SheetRollProps) {
  const { open } = useContext(RollingContext) ?? {}
  return (
    <Button variant="secondary" disabled={!open || open.isDirty || open.isSaving}>
      {label}
    </Button>
  )
}
