import { canonicalJson } from '../../base/canonical-json.ts'
import { createDraft, finishDraft } from '../../base/draft.ts'
import { findById } from '../../base/index-of-id.ts'
import type { ClosingStep, CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import { sameRecord } from '../../rules/maps/same-map.ts'
import { ensureCityExchanges } from '../../rules/trade/ensure-city-exchanges.ts'
import { askDmForAbsent } from './ask-dm-for-absent.ts'
import { keepToShare } from './keep-to-share.ts'
import { stepsAfterEdits } from './steps-after-edits.ts'
import { tellOfTerms } from './tell-of-terms.ts'

/** They close every command. */
export const closingSteps: readonly ClosingStep[] = [
  openCityExchanges,
  showFigures,
  ...stepsAfterEdits,
  askDmForAbsent,
  tellOfTerms,
  keepToShare,
]

/** Where places changed, every city that lacks its exchange gets one. */
function openCityExchanges(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const samePlaces = after.journal.market?.locations === before.journal.market?.locations
  return samePlaces ? after : ensureCityExchanges(after)
}

/**
 * A fight may begin on a map without squares, such as a photo, or without its figures. Who adds them meanwhile gets them
 * shown, and who lays the squares anew goes on fighting on those.
 */
function showFigures(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const { combat, maps = [] } = after.journal.world ?? {}
  const { maps: mapsBefore = [] } = before.journal.world ?? {}
  if (combat?.phase !== 'active' || maps === mapsBefore) return after
  const [map, was] = [findById(maps, combat.mapId), findById(mapsBefore, combat.mapId)]
  if (!map?.grid || !was || map === was) return after
  const { tokens = [] } = was
  const isNew =
    combat.mode === 'grid'
      ? !sameRecord(map.grid, was.grid)
      : !was.grid || map.tokens?.some(({ id }) => !findById(tokens, id)) === true
  if (!isNew) return after
  const draft = createDraft(after) as TableDraft
  const { world } = draft.journal
  if (world?.combat)
    Object.assign(world.combat, { mode: 'grid', scaleConfirmed: true, gridFingerprint: canonicalJson(map.grid) })
  if (world?.tabletop?.presentation?.id === combat.id) world.tabletop.presentation.mode = 'grid'
  return finishDraft(draft) as CampaignTable
}
