import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { seat } from '../setting.ts'
import { type Viewer, type ViewOptions, viewPart, type ViewPart } from '../viewing.ts'

export function shownReportsBy(
  _view: (table: CampaignTable, actor: Viewer, options: ViewOptions) => CampaignTable,
): ViewPart<CampaignReport[] | undefined> {
  return viewPart(
    (viewing) => [viewing.table.journal.reports, seat(viewing), viewing.options],
    (reports, actor, { ownedDevice }) =>
      reports?.filter(({ seatIds }) => !seatIds || (actor.role === 'dm' && ownedDevice) || seatIds.includes(actor.id)),
  )
}
