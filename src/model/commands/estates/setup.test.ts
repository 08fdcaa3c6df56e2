/*
 * Property templates, site settings, ship records and ownership are set up here through commands,
 * starting from one mill that stores nine pieces of grain. Edits carry the record they were based
 * on as `before`, and a stale one is refused. The later tests buy a property from a listing, then
 * follow what has to exist afterwards and who gets to see it.
 */
import { expect, test } from 'vitest'
import { defaultShipConfig } from '../../records/fleet/default-ship-config.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { PropertyTemplate } from '../../records/estates/property-template.ts'
import { setupAwaitedBy } from '../../rules/estates/properties-awaiting-setup.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import { propertiesOf } from '../../rules/estates/storage-access.ts'
import { dm, holding, player, purse } from '../../testing/campaign.ts'
import { estate, inMill, millTemplate, tryAt } from '../../testing/estate.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

const goods = [holding({ id: 'grain', purseId: 'fund', quantity: 9, weight: 1, custody: inMill })]
const start = estate({ goods })
const site = start.journal.propertyOperations?.sites[0]
const timber = { key: 'timber', name: 'Timber', unit: 'bundle' }
/**
 * Looks up `before` in the starting table by the template's key, so an ordinary save is based on
 * what is stored, and a new key gets null. `fields` is spread last, so a test can replace `before`
 * or the materials.
 */
const saving = (template: PropertyTemplate, fields: object = {}) => {
  const before = start.journal.propertyOperations?.templates.find(({ key }) => key === template.key) ?? null
  return { id: 't', kind: 'estate-template', before, template, materials: [timber], ...fields } satisfies CommandInput
}

test('a template that is saved again moves to the end, and materials are only ever added', () => {
  const stone = { ...timber, key: 'stone' }
  // Stone is sent ahead of timber, yet the result lists timber first: known materials keep their
  // place and new ones are appended.
  const command = saving({ ...millTemplate, name: 'Windmill' }, { materials: [stone, timber] })
  expect(applyCommand(start, dm, command).journal.propertyOperations).toMatchObject({
    templates: [{ key: 'stone-barn' }, { name: 'Windmill' }],
    materials: [timber, stone],
  })
})

// Each row is tried twice with the same command: the DM gets the row's own sentence, and a player
// is told that only the DM can approve. For the capacity row, nine grain of weight 1 take 9, which
// is more than the 8 offered.
test.each([
  ['a template that changed meanwhile', saving(millTemplate, { before: null }), 'This template changed.'],
  ['another meaning of a material', saving(millTemplate, { materials: [{ ...timber, unit: 'log' }] }), 'Keep existing'],
  [
    'settings that changed meanwhile',
    { kind: 'estate-site' as const, before: null, site },
    "This property's settings changed.",
  ],
  [
    'less room than the goods take',
    { kind: 'estate-site' as const, before: site, site: { ...site, capacityWeight: 8 } },
    'Review unknown weights or remove excess goods',
  ],
  [
    'an unknown template',
    { kind: 'estate-site' as const, before: site, site: { ...site, templateKey: 'none' } },
    'A property template is missing.',
  ],
])('the DM doesn’t save %s', (_, command, sentence) => {
  expect(tryAt(start, dm, { id: 'c', ...command })).toMatch(sentence)
  expect(tryAt(start, player('ana'), { id: 'c', ...command })).toMatch('Only the DM can approve')
})

test('a ship that was bought before its listing had a template gets its records once', () => {
  const ship: PropertyTemplate = { ...millTemplate, key: 'ship', ship: defaultShipConfig() }
  const listing = { id: 'gull', name: 'Gull', kind: 'property', copper: 5, quantity: 1, notes: '' } as const
  const known = applyCommand({ ...start, listings: [listing] }, dm, saving(ship, { before: null }))
  const bought = applyCommand(known, dm, { id: 'b', kind: 'listing', listingId: 'gull', purseId: 'ana', quantity: 1 })
  // The template key is put on the listing only in the copy that is asked what awaits setup. The
  // purchase itself was made from a listing without one, which is the case under test.
  const promised = (table: CampaignTable) => ({ ...table, listings: [{ ...listing, estateTemplateKey: 'ship' }] })
  const awaited = (table: CampaignTable) =>
    table.holdings.flatMap((holding) => setupAwaitedBy(promised(table), holding) ?? [])
  const [waiting] = awaited(bought)
  expect(waiting?.template?.key).toBe('ship')

  // The setup command needs the id of the bought holding, which is taken from the entry that
  // awaits setup.
  const propertyId = waiting?.holding.id
  const command = {
    id: 's',
    kind: 'estate-ship-setup' as const,
    propertyId,
    templateKey: 'ship',
    attachments: ['stone-barn'],
  }
  const ready = applyCommand(bought, dm, unchecked(command))
  expect(ready.journal.fleet?.vessels).toMatchObject([{ propertyId, mode: 'docked' }])
  expect(ready.journal.propertyOperations?.sites.at(-1)).toMatchObject({
    propertyId,
    completedTemplates: ['stone-barn'],
  })
  // Once the site and the vessel exist, nothing is awaited any more, and a second setup under a
  // new command id is refused. The wrong template is tried on `bought`, where no setup has been
  // done yet, so the refusal is about the template alone.
  expect(awaited(ready)).toEqual([])
  expect(tryAt(ready, dm, { ...command, id: 'again' })).toMatch("This property's settings changed.")
  expect(tryAt(bought, dm, { ...command, templateKey: 'mill' })).toMatch('Choose a ship or shipyard template')
})

test('what the party’s fund buys, or is handed, is there for everybody of the party', () => {
  const hut = { id: 'hut', name: 'Hut', kind: 'property', copper: 5, quantity: 1, notes: '' } as const
  const purses = [...start.purses, purse({ id: 'cleo' })]
  const offered = { ...start, purses, listings: [{ ...hut, estateTemplateKey: 'mill' }] }
  const buy = (purseId: string) =>
    applyCommand(offered, dm, { id: 'b', kind: 'listing', listingId: 'hut', purseId, quantity: 1 })
  // Ben's view of property names tells whether access works: he sees what the fund owns, but not
  // what ana bought for herself.
  const seenByBen = (table: CampaignTable) => propertiesOf(table, player('ben')).map(({ name }) => name)
  expect(seenByBen(buy('fund'))).toContain('Hut')

  const anas = buy('ana')
  expect(seenByBen(anas)).not.toContain('Hut')
  const propertyId = anas.holdings.find(({ name }) => name === 'Hut')?.id ?? ''
  const handover = { id: 'h', kind: 'estate-handover', propertyId, toId: 'fund', reason: 'Ours now' } as const
  expect(seenByBen(applyCommand(anas, dm, handover))).toContain('Hut')

  // Before the handover, access is narrowed to cleo alone. Ben must still see the hut afterwards,
  // so a guest list of the former owner may not shut the party out of what its fund now owns.
  const before = anas.journal.propertyOperations?.sites.find((one) => one.propertyId === propertyId)
  const guests = { ...before, access: 'selected', accessPurseIds: ['cleo'] }
  const visited = applyCommand(anas, dm, unchecked({ id: 'g', kind: 'estate-site', before, site: guests }))
  expect(seenByBen(applyCommand(visited, dm, handover))).toContain('Hut')
})
