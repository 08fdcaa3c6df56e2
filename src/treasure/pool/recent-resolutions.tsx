/*
 * Lists the latest resolutions in a fold section, each with one line per award and its time and
 * method beneath. The order comes from the shared list of resolutions, newest first, so cutting it
 * at the front keeps the latest ones.
 */
import { aroundNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { ClaimPill } from './claim-pill.tsx'
import { methodText, purseNameOr, resolutionEvents } from './pool-texts.ts'

/**
 * Counts resolutions, not awards: one that handed out three lots takes a single place but shows at
 * least one line for each lot with an award.
 */
const mostShown = 5

/** What was handed out last. */
export function RecentResolutions({ table }: { table: CampaignTable }) {
  const recent = resolutionEvents(table).slice(0, mostShown)
  if (recent.length === 0) return null
  // An award's key joins holding and purse, since one purse can receive several lots in the same
  // resolution.
  return (
    <FoldSection
      title={`Recently resolved · ${recent.length}`}
      actions={
        <FeatureLink feature="reports" anchor="full-activity">
          History in Activity
        </FeatureLink>
      }
    >
      <ul className="pool-recent">
        {recent.map(({ id, at, lootResolution }) => (
          <li key={id}>
            {lootResolution.lots.flatMap(({ holdingId, name, awards }) =>
              awards.map(({ purseId, quantity, choice }) => (
                <p key={`${holdingId}-${purseId}`}>
                  {aroundNames(name)} × {quantity} <span className="arrow">→</span>{' '}
                  <strong>{purseNameOr(table, purseId)}</strong> <ClaimPill choice={choice} />
                </p>
              )),
            )}
            <p className="small hint">
              {formatMoment(at)} · {methodText(lootResolution)}
            </p>
          </li>
        ))}
      </ul>
    </FoldSection>
  )
}
