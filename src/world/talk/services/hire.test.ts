/*
 * Follows a hire from the choice of workplace to the staff list of the property. The first test
 * runs once as a player and once as the DM, builds draft, replies and contract as the conversation
 * would, and applies the contract as a command. The second checks the locks that stand in the way
 * when there is no property to choose. Both share a small town whose inn can be given to another
 * owner.
 */
import { expect, test } from 'vitest'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { HireRole } from '#model/records/places/service-provider.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { newPropertySite } from '#model/rules/estates/setup-purchased-property.ts'
import { dm, holding, player, purse } from '#model/testing/campaign.ts'
import { person, serviceProvider, serviceTown } from '#model/testing/services.ts'
import { defaultSeat } from '#storage/device/seat.ts'
import { toldReply } from '../testing/plain-words.ts'
import { hireContract, hireReplies, newHireDraft, roleReplies, workplaces } from './hire.ts'

/**
 * The wage of 200 copper for a period of one day is what the second test reads as "2 gp / day".
 */
const guard: HireRole = { key: 'guard', name: 'Guard', wageCopper: 200, periodDays: 1 }
/**
 * Here name is the job and npcId points to the person, so the contract should read Osk as the name
 * and Cook as the role.
 */
const osk: HireRole = { ...guard, key: 'osk', name: 'Cook', periodDays: 7, npcId: 'osk' }
const agent = serviceProvider('inn', { kind: 'hire', offers: [], link: { roles: [guard, osk] } })
const template = { key: 'inn', name: 'Inn', propertyType: 'inn' as const, capabilities: [] }
const site = { ...newPropertySite('inn', template, []), access: 'party-members' as const }

/**
 * The default owner is the party's purse. Passing "ben" gives the inn to another character, which
 * leaves ana nothing to staff.
 */
const town = (owner = 'fund') =>
  serviceTown({
    providers: [agent],
    purses: [purse(), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'fund', name: 'Party fund', kind: 'party' })],
    people: [person('osk')],
    holdings: [holding({ id: 'inn', name: 'The Lantern', kind: 'property', purseId: owner })],
    journal: { propertyOperations: { ...readPropertyOperations(undefined), templates: [template], sites: [site] } },
  })

const customer = (table = town()) => ({
  table,
  provider: agent,
  npc: 'Mira',
  payerId: 'ana',
})
/**
 * The seat holds ana's purse alone, so workplaces has to let it in by the access set on the site.
 */
const seat = { ...defaultSeat, role: 'player' as const, purseIds: ['ana'] }

test.each([
  [player('ana'), 'proposed'],
  [dm, 'active'],
] as const)('whoever is found for the party’s inn is a member of its staff: %o', (actor, status) => {
  const table = town()
  const places = workplaces(table, 'ana', seat)
  const draft = newHireDraft(table, osk, places)
  // Taken from the actor, so that the wording and the contract's status match whoever sends the
  // command.
  const isDm = actor.role === 'dm'
  const hire = { role: osk, draft, places, isDm, change: () => {} }
  expect(hireReplies(hire).map(toldReply)[0]).toBe(
    `[Propose hire${isDm ? '' : ' · DM review'} · nothing is paid now] Send word when they can start.`,
  )
  const staff = hireContract({ id: 'c', table, provider: agent, npc: 'Mira', ...hire })
  // Going through applyCommand shows that the engine accepts the contract as it is written, not
  // just that its fields look right.
  const after = applyCommand(table, actor, { kind: 'estate-staff', id: 'c', before: null, staff })
  expect(readPropertyOperations(after.journal.propertyOperations).staff).toMatchObject([
    { name: 'Osk', role: 'Cook', npcId: 'osk', propertyId: 'inn', wageCopper: 200, periodDays: 7, status },
  ])
  // A single space isn't an empty string, so this lock depends on the name being trimmed first.
  const nameless = { ...hire, draft: { ...draft, name: ' ' } }
  expect(hireReplies(nameless).map(toldReply)[0]).toBe('LOCKED Name the hireling.')
})

test('without a property nobody is found, and none whose doors are closed can be chosen', () => {
  const table = town('ben')
  expect(roleReplies(customer(), false).map(toldReply)[0]).toBe('[Hire · Guard · 2 gp / day ↗] I need a guard.')
  // The roles are already locked here, before one is chosen.
  expect(roleReplies(customer(table), false).map(toldReply)[0]).toBe('LOCKED The party owns no property to staff.')
  // Without places the draft's property matches nothing. The name is filled from the role, so the
  // missing property is the sole cause of the lock.
  const closed = { role: guard, draft: newHireDraft(table, guard, []), places: [], isDm: false, change: () => {} }
  expect(hireReplies(closed).map(toldReply)[0]).toBe('LOCKED Choose a property to staff.')
})
