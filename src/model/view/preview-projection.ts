/*
 * Builds the campaign as a player with the given purses would see it. Most of it comes from
 * `playerView`; the ledger and the purses are then replaced by the ones derived here, and journal
 * entries with visibility `player` are dropped. Both replacements rest on the same set of open
 * purses, which decides whose ledger lines stay and whose coins are filled in.
 */
import type { CampaignTable } from '../records/campaign-table.ts'
import type { Purse } from '../records/characters/purse.ts'
import { readJournal } from '../records/journal/journal.ts'
import { covered } from './covers.ts'
import { forPlayers } from './for-players.ts'
import { shownLine } from './history/ledger.ts'
import { openSheets } from './people/open-sheets.ts'
import { companions, fellows, partySide, shownPurses, visiblePurses } from './people/purses.ts'
import { playerView } from './player-view.ts'
import { ownPurses } from './setting.ts'
import { type Viewer, viewingOf, viewPart } from './viewing.ts'
import { metNpcIds, voices } from './world/people.ts'

/** The purses whose money the viewer may count. */
const openPurses = viewPart(
  (viewing) => [fellows(viewing), voices(viewing), companions(viewing)],
  (...known): ReadonlySet<string> => new Set(known.flatMap((purseIds) => [...purseIds])),
)

const ledger = viewPart(
  (viewing) => [viewing.table.ledger, openPurses(viewing), shownLine(viewing)],
  (lines, open, shown) => lines.filter(({ purseId }) => open.has(purseId)).map((line) => shown(line)),
)

/** The purses whose portraits the viewer knows. */
const knownFaces = viewPart(
  (viewing) => [partySide(viewing), metNpcIds(viewing)],
  (party, met): ReadonlySet<string> => new Set([...party.map(({ id }) => id), ...met]),
)

function withoutSheet(purse: Purse): Purse {
  // The named fields are taken out only so that `rest` lacks them. Whatever isn't named here
  // passes through, so a new field that belongs to the sheet has to be added to this list.
  const { sheet: _s, sheetRevision: _r, rolls: _o, profileId: _p, attunementLimit: _a, fought: _f, ...rest } = purse
  return rest
}

const purses = viewPart(
  (viewing) => [
    viewing.table.purses,
    shownPurses(viewing),
    visiblePurses(viewing),
    ownPurses(viewing),
    openSheets(viewing),
    openPurses(viewing),
    knownFaces(viewing),
  ],
  (all, shown, visible, own, sheets, open, faces) => {
    const whole = new Map(all.map((purse) => [purse.id, purse]))
    return shown.map((purse): Purse => {
      const { coins, portrait } = whole.get(purse.id) ?? purse
      // Purses that are shown but not visible leave here, before coins or a portrait could be
      // added.
      if (!visible.has(purse.id)) return purse
      // With its sheet open, an own purse stays as shown. Otherwise it is taken from the
      // campaign's record, less the fields of the sheet.
      if (own.has(purse.id)) return sheets.has(purse.id) ? purse : withoutSheet(whole.get(purse.id) ?? purse)
      // A condition that fails spreads nothing, so the shown value stays: an open purse with an
      // unknown face gets its coins but no portrait.
      return {
        ...purse,
        ...(open.has(purse.id) && { coins }),
        ...(portrait && faces.has(purse.id) && { portrait }),
      }
    })
  },
)

const parts = forPlayers({ ledger: covered(ledger), purses: covered(purses) })

/** The campaign as the DM tries it with these purses: as their player, with the money that the party shares. */
export function previewProjection(table: CampaignTable, { purseIds }: Pick<Viewer, 'purseIds'>): CampaignTable {
  const player: Viewer = { id: '', role: 'player', purseIds }
  const options = { directory: true }
  const viewing = viewingOf({ ...table, journal: readJournal(table.journal) }, player, options)
  const { journal, ...view } = playerView(table, player, options)
  // What the player keeps to themselves stays closed to the DM, who only tries to be one.
  const entries = journal.entries?.filter(({ visibility }) => visibility !== 'player')
  // The ledger and purses must come after `view`, or its own versions would win. A journal without
  // entries stays without them.
  return {
    ...view,
    journal: { ...journal, ...(entries && { entries }) },
    ledger: parts.ledger(viewing),
    purses: parts.purses(viewing),
  }
}
