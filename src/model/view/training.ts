/*
 * Narrows the record of downtime training to what one viewer may see: the settings and windows,
 * but only the hours, requests and resets of the viewer's own characters. Each list is a part of
 * its own, so a change to one can leave the others the very same objects, and shownActivities puts
 * them together.
 */
import {
  type DowntimeActivities,
  parseDowntimeActivities,
  unavailableNpc,
} from '../records/finance/downtime-activities.ts'
import { hasPendingDowntime } from '../rules/finance/pending-downtime.ts'
import { companions } from './people/purses.ts'
import { ownPurses } from './setting.ts'
import { viewPart, type Viewing } from './viewing.ts'
import { metNpcIds } from './world/people.ts'

/**
 * Parts compare their inputs by identity, so those below are reused only while this gives the same
 * lists for an unchanged journal.
 */
const activities = ({ table }: Viewing) => parseDowntimeActivities(table.journal.downtimeActivities)

/** The approved downtimes, with the hours of the viewer's own characters. */
const shownWindows = viewPart(
  (viewing) => [activities(viewing).windows, ownPurses(viewing)],
  (windows, own) =>
    windows.map((window) => ({ ...window, budgets: window.budgets.filter(({ purseId }) => own.has(purseId)) })),
)

/** What the viewer's characters trained. Whom they can't meet any more has no name there. */
const ownRequests = viewPart(
  (viewing) => [activities(viewing).requests, ownPurses(viewing), metNpcIds(viewing), companions(viewing)],
  (requests, own, met, known) =>
    requests
      .filter(({ trainerId }) => own.has(trainerId))
      .map((request) =>
        met.has(request.npcId) || known.has(request.npcId) ? request : { ...request, npcName: unavailableNpc },
      ),
)

const ownResets = viewPart(
  (viewing) => [activities(viewing).resets, ownPurses(viewing)],
  (resets, own) => resets.filter(({ trainerId }) => own.has(trainerId)),
)

/**
 * Only the outcome of hasPendingDowntime is an input, not the table, or every change would rebuild
 * this.
 */
export const shownActivities = viewPart(
  (viewing) => [
    activities(viewing).settings,
    shownWindows(viewing),
    ownRequests(viewing),
    ownResets(viewing),
    hasPendingDowntime(viewing.table) || activities(viewing).resting,
  ],
  (settings, windows, requests, resets, resting): DowntimeActivities => ({
    settings,
    windows,
    requests,
    resets,
    ...(resting && { resting }),
  }),
)
