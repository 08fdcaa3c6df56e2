import { findById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import { settledWhole } from '../../base/settled.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import { identities } from '../covers.ts'
import { unknownFactions } from '../goods/factions.ts'
import { ownPurses, seat } from '../setting.ts'
import { fellows } from '../treasure/fairness.ts'
import { viewPart, type ViewPart } from '../viewing.ts'
import { archivedReportFor, type View } from './archived-report.ts'

/**
 * The ended sessions that a seat may read, each gone through once: an archived campaign is as large as the campaign
 * itself. `view` is the view of a whole campaign, which this is a part of.
 */
export function shownReportsBy(view: View): ViewPart<CampaignReport[] | undefined> {
  const shownReport = viewPart(
    (viewing) => [
      seat(viewing),
      viewing.options,
      identities(viewing),
      unknownFactions(viewing),
      ownPurses(viewing),
      fellows(viewing),
    ],
    (actor, options, index, unknown, own, party) => {
      const reader = {
        actor,
        options: { ...options, hiddenFactions: [...unknown] },
        identities: index,
        fairness: { own, fellows: party },
      }
      return remembered((report: CampaignReport) => archivedReportFor(view, report, reader))
    },
  )
  return viewPart(
    (viewing) => [
      viewing.table.journal.reports,
      seat(viewing),
      viewing.options,
      shownReport(viewing),
      identities(viewing),
      viewing.table.journal.reports?.length ? viewing.table.holdings : undefined,
    ],
    (reports, actor, { ownedDevice }, shown, index, holdings = []) => {
      const isOpen = ({ seatIds }: CampaignReport) =>
        !seatIds || (actor.role === 'dm' && ownedDevice) || seatIds.includes(actor.id)
      const isIdentified = (id: string) => !index.has(id) && findById(holdings, id) !== undefined
      return reports?.filter(isOpen).map((report) => shown(report)(isIdentified))
    },
    (reports, before) => reports && settledWhole(reports, before),
  )
}
