/*
 * Picks one of two views by the role of the seat. The DM gets foldable groups, filled from a table
 * in this module, with a hint that sums up the figures of the group; other seats get rows by
 * section, taken from the features offered to players, each with its own summary. Both views
 * compute their texts from the campaign table inside `useLedgerValue`, while the links themselves
 * come from static lists and don't depend on it.
 */
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { type FeatureId, featureRegistry, featureTitle } from '../links/feature-registry.ts'
import { LinkRow } from '../links/link-row.tsx'
import { FeatureLink } from './feature-link.tsx'
import { featureFigures, featureSummary } from './feature-summary.ts'
import { featureGroups, offeredFeatures } from './offered-features.ts'
import './campaign-tool-links.css'

/** The way to the campaign's features, with what there is in them. The DM has too many for one list. */
export function CampaignToolLinks() {
  return (
    <section aria-label="Campaign features" className="tool-groups">
      {useSeat().role === 'dm' ? <ToolGroups /> : <FeatureRows />}
    </section>
  )
}

/**
 * These titles are headings, React keys and the values of the table below at once. Their order
 * here is the order of the groups on the screen.
 */
const groups = ['Sessions & records', 'Economy & properties'] as const

/** The group of each feature, in the order in which it lists them. */
const groupOf: Record<FeatureId, (typeof groups)[number] | 'none'> = {
  journal: 'Sessions & records',
  quests: 'Sessions & records',
  factions: 'Sessions & records',
  reports: 'Sessions & records',
  downtime: 'Sessions & records',
  time: 'Sessions & records',
  review: 'Sessions & records',
  bank: 'Economy & properties',
  shops: 'Economy & properties',
  economy: 'Economy & properties',
  properties: 'Economy & properties',
  npcs: 'Economy & properties',
  trading: 'Economy & properties',
  financial: 'Economy & properties',
  music: 'none',
  finances: 'none',
  visibility: 'none',
}
/**
 * Keys come in the order in which the table is written, so moving a line there moves both the link
 * and its figure in the hint. The `Record` type demands a line for a new feature; with 'none' it
 * stays out of both groups.
 */
const groupedFeatures = Object.keys(groupOf) as FeatureId[]

function ToolGroups() {
  return (
    <>
      <div className="section-head">
        <h2 className="heading">Campaign tools</h2>
        <FeatureLink feature="music">Music & Ambience</FeatureLink>
      </div>
      {groups.map((title) => (
        <ToolGroup key={title} title={title} features={groupedFeatures.filter((id) => groupOf[id] === title)} />
      ))}
    </>
  )
}

/**
 * The hint and the links come from the same `features`, so both have the same order. It is
 * rendered for the DM alone, hence the fixed `true` for the titles.
 */
function ToolGroup({ title, features }: { title: string; features: readonly FeatureId[] }) {
  const seat = useSeat()
  // An empty text, where no feature of the group has figures, falls through `||` to the list of
  // names; `??` would leave the hint blank.
  const inside = useLedgerValue((table) => featureFigures(features, table, seat))
  const names = features.map((id) => featureTitle(id, true))
  return (
    <FoldSection title={title} hint={inside || names.join(', ')}>
      <ul className="tool-links">
        {features.map((id, index) => (
          <li key={id}>
            <FeatureLink feature={id}>{id === 'reports' ? 'Reports' : names[index]}</FeatureLink>
          </li>
        ))}
      </ul>
    </FoldSection>
  )
}

/** On a phone, which has no rail, players find these screens only here. */
function FeatureRows() {
  const seat = useSeat()
  // One pass over the table makes the details of all rows. It uses the same offer as
  // `featureGroups(false)`, so each row finds its entry; without a map the rows still stand, just
  // without details.
  const summaries = useLedgerValue(
    (table) => new Map(offeredFeatures(false).map((id) => [id, featureSummary(id, table, seat)])),
  )
  return (
    <div className="feature-rows">
      {featureGroups(false).map(({ section, features }) => (
        <div key={section}>
          <h2 className="caps">{section}</h2>
          <ul>
            {features.map(({ id }) => (
              <li key={id}>
                <LinkRow
                  href={`/features/${id}`}
                  picture={<FantasyIcon ui={featureRegistry[id].emblem} size={40} />}
                  name={
                    <>
                      <span className="read-aloud">Open </span>
                      {featureTitle(id, false)}
                    </>
                  }
                  detail={summaries?.get(id)}
                />
              </li>
            ))}
          </ul>
        </div>
      ))}
    </div>
  )
}
