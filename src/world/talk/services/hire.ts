import { findById } from '#model/base/index-of-id.ts'
import { cutText, withArticle } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { EstateStaff } from '#model/records/estates/estate-staff.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { HireRole, ServiceProvider } from '#model/records/places/service-provider.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { canAccessPropertyStorage } from '#model/rules/estates/storage-access.ts'
import { wageLabel } from '#model/rules/services/service-labels.ts'
import { serviceUnavailableReason, staffableProperties } from '#model/rules/services/unavailable.ts'
import type { Seat } from '#storage/device/seat.ts'
import type { Reply } from '../replies.ts'
import { type Customer, disabledOr } from './provider-replies.ts'

/** Whom a character wants for which of the party's properties. */
export interface HireDraft {
  roleKey: string
  propertyId: string
  /** The name on the contract. */
  name: string
}

/** A contract in hand, for its form. */
export interface OpenHire {
  role: HireRole
  draft: HireDraft
  places: readonly Holding[]
  /** Whom the DM hires begins at once. */
  isDm: boolean
  change: (changes: Partial<HireDraft>) => void
}

/** The properties that a character can hire for, and whose doors are open to whoever sits here. */
export function workplaces(table: CampaignTable, payerId: string, seat: Seat): Holding[] {
  const operations = readPropertyOperations(table.journal.propertyOperations)
  return staffableProperties(table, payerId).filter(({ id }) => canAccessPropertyStorage(table, operations, id, seat))
}

export function newHireDraft(table: CampaignTable, role: HireRole, places: readonly Holding[]): HireDraft {
  const npc = findById(readWorld(table.journal.world).npcs, role.npcId ?? '')
  return { roleKey: role.key, propertyId: places[0]?.id ?? '', name: (npc ?? role).name }
}

/** Everybody who can be hired here. */
export function roleReplies({ table, provider, payerId }: Customer, isDm: boolean): Reply[] {
  const closed = serviceUnavailableReason(table, provider, payerId)
  return [
    ...(provider.link?.roles ?? []).map((role): Reply => {
      const text = `I need ${withArticle(role.name.toLowerCase())}.`
      const tag = `Hire · ${role.name}`
      return {
        tag: `${tag} · ${wageLabel(role)} ↗`,
        text,
        ...disabledOr(
          closed,
          `${isDm ? 'Begins' : 'Proposes'} a staff contract for one of the party's properties. ${isDm ? 'W' : 'The DM approves it; w'}ages follow the property's staff rules.`,
        ),
        act: { do: 'choose-role', roleKey: role.key, said: { text, tag }, answer: 'Where would they work?' },
      }
    }),
    { text: 'Never mind.', note: 'Back to the conversation.', act: { do: 'leave-services' } },
  ]
}

/** A role is chosen: the contract can be proposed once it says where and who. */
export function hireReplies({ role, draft: { name, propertyId }, places, isDm }: OpenHire): Reply[] {
  const workplace = findById(places, propertyId)
  const text = 'Send word when they can start.'
  const fault = !workplace ? 'Choose a property to staff.' : name.trim() ? '' : 'Name the hireling.'
  return [
    {
      tag: `Propose hire${isDm ? '' : ' · DM review'} · nothing is paid now`,
      text,
      ...disabledOr(fault, `${name.trim()} as ${role.name} at ${workplace?.name}, ${wageLabel(role, ' per ')}.`),
      isNext: true,
      act: { do: 'hire', said: { text, tag: 'Propose hire' } },
    },
    { text: 'Never mind.', note: 'Back to the roles.', act: { do: 'step-back' } },
  ]
}

interface Proposal {
  id: string
  table: CampaignTable
  provider: ServiceProvider
  npc: string
  role: HireRole
  draft: HireDraft
  isDm: boolean
}

/** The contract, as the property's own screens would write it. */
export function hireContract({ id, table, provider, npc, role, draft, isDm }: Proposal): EstateStaff {
  // Whoever was to take the job may be gone: then it is only a name.
  const person = findById(table.purses, role.npcId ?? '')
  return {
    id,
    propertyId: draft.propertyId,
    name: cutText(draft.name.trim(), 160),
    role: role.name,
    wageCopper: role.wageCopper,
    periodDays: role.periodDays,
    status: isDm ? 'active' : 'proposed',
    manager: false,
    duties: [],
    budgetCopper: 0,
    budgetPeriodDays: 30,
    budgetStartDay: parseFinance(table.journal.finance).day,
    budgetSpentCopper: 0,
    notes: `Hired through ${provider.name} (${npc}).`,
    ...(person && { npcId: person.id }),
  }
}
