import type { CampaignTable } from '#model/records/campaign-table.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { useShellSlots } from '#shell/frame/shell-slots.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { ClaimPill } from './claim-pill.tsx'
import { formatPoolTime, methodText, purseNameOr, resolutionEvents } from './pool-texts.ts'

const mostShown = 5

/** What was handed out last. */
export function RecentResolutions({ table }: { table: CampaignTable }) {
  const { hasScreen } = useShellSlots()
  const recent = resolutionEvents(table).slice(0, mostShown)
  if (recent.length === 0) return null
  const activity = '/features/reports'
  return (
    <FoldSection
      title={`Recently resolved · ${recent.length}`}
      actions={
        hasScreen(activity) && (
          <AppLink href={activity} className="link">
            History in Activity <span className="arrow">→</span>
          </AppLink>
        )
      }
    >
      <ul className="pool-recent">
        {recent.map(({ id, at, lootResolution }) => (
          <li key={id}>
            {lootResolution.lots.flatMap(({ holdingId, name, awards }) =>
              awards.map(({ purseId, quantity, choice }) => (
                <p key={`${holdingId}-${purseId}`}>
                  {name} × {quantity} <span className="arrow">→</span> <strong>{purseNameOr(table, purseId)}</strong>{' '}
                  <ClaimPill choice={choice} />
                </p>
              )),
            )}
            <p className="small hint">
              {formatPoolTime(at)} · {methodText(lootResolution)}
            </p>
          </li>
        ))}
      </ul>
    </FoldSection>
  )
}
