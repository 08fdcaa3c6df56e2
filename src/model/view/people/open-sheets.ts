import { canViewSheet } from '../../rules/party/can-view-sheet.ts'
import { seat, setting } from '../setting.ts'
import { viewPart } from '../viewing.ts'

/** The purses whose character sheets the viewer may open. */
export const openSheets = viewPart(
  (viewing) => [viewing.table.purses, setting(viewing), seat(viewing)],
  (purses, table, actor): ReadonlySet<string> =>
    new Set(purses.filter((purse) => canViewSheet(table, purse, actor)).map(({ id }) => id)),
)
