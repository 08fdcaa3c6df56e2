/*
 * Shows the DM whether players may look things up, in general and during encounters, with a
 * command to turn over each, and lists the sections open to them.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { referencePolicyOrDefault } from '#model/records/library/reference-policy.ts'
import { referencePolicyCommand } from '../../settings/reference-policy-command.ts'
import type { VisibilityArea } from './visibility-area.ts'

/**
 * Spread into both switches and the rule, which share one control.
 */
const place = { href: '/library', where: 'Library › Player reference lookup' } as const

export function referenceArea({ journal }: CampaignTable): VisibilityArea {
  // A journal without a saved policy falls back to the default one.
  const { enabled, allowDuringEncounters, sections } = referencePolicyOrDefault(journal.referenceAccess)
  // Each command names just the field it turns over. With no sections the joined text is empty,
  // and the rule reads 'none'.
  return {
    id: 'reference',
    title: 'Reference lookup',
    switches: [
      {
        id: 'reference-enabled',
        label: 'Player reference lookup',
        state: enabled ? 'Allowed' : 'Off',
        on: enabled,
        action: enabled ? 'Turn off player lookup' : 'Allow player lookup',
        command: referencePolicyCommand(journal, { enabled: !enabled }),
        ...place,
      },
      {
        id: 'reference-encounters',
        label: 'Reference lookup during active encounters',
        state: allowDuringEncounters ? 'Allowed' : 'Paused',
        on: allowDuringEncounters,
        action: allowDuringEncounters ? 'Pause lookup during encounters' : 'Allow lookup during encounters',
        command: referencePolicyCommand(journal, { allowDuringEncounters: !allowDuringEncounters }),
        ...place,
      },
    ],
    counts: [],
    rules: [{ label: `Sections players may search: ${sections.join(', ') || 'none'}.`, ...place }],
  }
}
