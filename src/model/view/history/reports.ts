import { hashText } from '../../base/canonical-hash.ts'
import { findById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import { settledWhole } from '../../base/settled.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import { extractOf } from '../../rules/journal/deferred-report.ts'
import { anyOf } from '../any-of.ts'
import { identities } from '../covers.ts'
import { unknownFactions } from '../goods/factions.ts'
import { ownPurses, seat } from '../setting.ts'
import { fellows } from '../treasure/fairness.ts'
import { viewPart, type ViewPart } from '../viewing.ts'
import { archivedReportFor, type KnownItems, type View } from './archived-report.ts'

/** The items of which players know by now what they are. */
const identified = viewPart(
  (viewing) => [identities(viewing), viewing.table.journal.reports?.length ? viewing.table.holdings : undefined],
  (index, holdings = []): KnownItems => ({
    has: (id) => !index.has(id) && findById(holdings, id) !== undefined,
    ids: () => holdings.flatMap(({ id }) => (index.has(id) ? [] : id)),
  }),
)

const openReports = viewPart(
  (viewing) => [viewing.table.journal.reports, seat(viewing), viewing.options],
  (reports, actor, { ownedDevice }) =>
    reports?.filter(
      ({ seatIds, readerIds = [] }) =>
        !seatIds || (actor.role === 'dm' && ownedDevice) || [...seatIds, ...readerIds].includes(actor.id),
    ),
  (reports, before) => reports && settledWhole(reports, before),
)

/**
 * Changes when this seat would read an ended session in another way: whoever keeps one that is told by an earlier value
 * reads it anew.
 */
export const archiveReading = viewPart(
  (viewing) => [
    seat(viewing),
    openReports(viewing),
    identified(viewing),
    viewing.table.journal.factions,
    unknownFactions(viewing),
    ownPurses(viewing),
    fellows(viewing),
  ],
  ({ role }, reports, known, factions, unknown, own, party) => {
    if (role === 'dm') return role
    const since = reports?.flatMap((report) => extractOf(report)?.unidentifiedIds.filter(known.has) ?? [])
    // Of those that are hidden, not even their number may show.
    const told = anyOf(factions?.flatMap(({ id, deleted }) => (deleted || unknown.has(id) ? [] : id)))
    return hashText(JSON.stringify([[...own], party, told, [...new Set(since)]]))
  },
)

interface Archives {
  /** The ended sessions that a seat may read. */
  shown: ViewPart<CampaignReport[] | undefined>
  /** One of them as this seat reads it, whose text was kept elsewhere. */
  read: ViewPart<(report: CampaignReport) => CampaignReport>
}

/**
 * Ended sessions, each gone through once: an archived campaign is as large as the campaign itself. `view` is the view of
 * a whole campaign, which this is a part of.
 */
export function archivesBy(view: View): Archives {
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
  const read: Archives['read'] = (viewing) => {
    const [shown, known] = [shownReport(viewing), identified(viewing)]
    return (report) => shown(report)(known)
  }
  return {
    read,
    shown: viewPart(
      (viewing) => [openReports(viewing), shownReport(viewing), identified(viewing)],
      (reports, shown, known) => reports?.map((report) => shown(report)(known)),
      (reports, before) => reports && settledWhole(reports, before),
    ),
  }
}
