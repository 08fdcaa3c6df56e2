import { useMemo } from 'react'
import { partySheetId } from '#ledger/sheets/sheet-requests.ts'
import { useTable } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { characterSheetView, importedSheetOf } from '#model/rules/characters/character-sheet-view.ts'
import { isExchangeTreasury } from '#model/rules/party/party-funds.ts'

export interface PartyReadout {
  /** The sheet's. */
  id: string
  purseId: string
  /** Without goods, which only the open sheet lists. */
  body: CharacterSheet
}

/** "Level 5 · Fighter", or what an imported sheet says. */
export function classText(table: CampaignTable, purse: Purse, body: CharacterSheet | undefined): string {
  if (purse.sheet && body) return `Level ${body.level}${body.classes && ` · ${body.classes}`}`
  return importedSheetOf(table, purse.id)?.classLevel ?? ''
}

/** The open campaign's characters at a glance. Whoever only keeps an exchange's money is none. */
export function usePartyReadouts(): readonly PartyReadout[] {
  const table = useTable()
  return useMemo(
    () =>
      (table?.purses ?? [])
        .filter(({ kind, id }) => kind === 'character' && table && !isExchangeTreasury(table, id))
        .map((purse) => ({
          id: partySheetId(purse.id),
          purseId: purse.id,
          body: characterSheetView(purse, [], table && importedSheetOf(table, purse.id)),
        })),
    [table],
  )
}
