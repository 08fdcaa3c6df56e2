import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { type FeatureId, featureTitle } from '../links/feature-registry.ts'
import { FeatureLink } from './feature-link.tsx'
import { featureFigures, featureSummary } from './feature-summary.ts'
import { offeredFeatures } from './offered-features.ts'
import './campaign-tool-links.css'

interface CampaignToolLinksProps {
  /** For the DM, who has too many tools for one list. */
  grouped?: boolean
}

/** The way to the campaign's features, with what there is in them. */
export function CampaignToolLinks({ grouped = false }: CampaignToolLinksProps) {
  const { role } = useSeat()
  return (
    <section aria-label="Campaign features" className="tool-groups">
      {grouped && role === 'dm' ? <ToolGroups /> : <FeatureCards />}
    </section>
  )
}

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

function ToolGroup({ title, features }: { title: string; features: readonly FeatureId[] }) {
  const seat = useSeat()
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

function FeatureCards() {
  const seat = useSeat()
  const features = offeredFeatures(seat.role === 'dm')
  const summaries = useLedgerValue((table) => features.map((id) => featureSummary(id, table, seat)))
  return (
    <ul className="feature-cards">
      {features.map((id, index) => (
        <li key={id}>
          <h3 className="font-semibold">{featureTitle(id, seat.role === 'dm')}</h3>
          <p className="small hint">{summaries?.[index]}</p>
          <FeatureLink feature={id} />
        </li>
      ))}
    </ul>
  )
}
