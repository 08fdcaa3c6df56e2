/*
 * Makes random commands for properties: templates, the site, storage, withdrawal requests and
 * building jobs, mostly at the holding `mill`. The makers read the current records, often through
 * `atMill`, and send what they saw as `before`. Some lead up to others: a project has to be
 * applied before there is a job of it to pause, and the ship setup names a template that the first
 * maker in the list offers. `besideParty` may answer with a step of its own, and then its maker
 * gets its turn in a later call.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { defaultShipConfig } from '../../records/fleet/default-ship-config.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { isOpenRecord } from '../../rules/estates/list-room.ts'
import { isRun } from '../../rules/estates/properties-awaiting-setup.ts'
import { isAtProperty, isStoredAt } from '../../rules/estates/property-storage.ts'
import { groupPlace } from '../../rules/party/party-groups.ts'
import { barnJob, millTemplate } from '../estate.ts'
import type { Chance } from './chance.ts'
import { type Attempt, type CommandMaker, byPlayersAlone } from './command-maker.ts'

/** What stands and goes on at the party's mill: other properties may be secret. */
const atMill = ({ journal }: CampaignTable) => {
  const { templates, sites, withdrawals, jobs } = readPropertyOperations(journal.propertyOperations)
  const isHere = ({ propertyId }: { propertyId: string }) => propertyId === 'mill'
  return {
    templates,
    site: sites.find(isHere),
    wishes: withdrawals.filter((wish) => isHere(wish) && isOpenRecord('withdrawals', wish)),
    jobs: jobs.filter((job) => isHere(job) && isOpenRecord('jobs', job)),
  }
}

/** The mill comes to the party: it would hardly ever get there. */
const besideParty =
  <Made>(maker: (table: CampaignTable, chance: Chance) => Made) =>
  (table: CampaignTable, chance: Chance): Made | Attempt<'property-profile'> => {
    const mill = table.holdings.find(({ id }) => id === 'mill')
    const { locationId } = groupPlace(table, mainGroupId)
    // Without a mill or a place for the party there is nothing to bring together, so the maker
    // runs at once. Otherwise it waits until the mill's new place has been applied to the table.
    if (!mill || !locationId || isAtProperty(table, mill)) return maker(table, chance)
    // The command changes the place alone: `property` goes back just as it was read, with null for
    // what is missing.
    const before = { locationId: mill.locationId ?? null, property: mill.property ?? null }
    return { kind: 'property-profile', holdingId: 'mill', before, locationId, property: before.property }
  }

/**
 * The list below uses this three times. `byPlayersAlone` sets its mark on the very function it
 * gets, while the other two entries wrap this one in functions of their own and so stay unmarked.
 * Listed bare, it would carry the mark, too.
 */
const moveGoods: CommandMaker<'estate-storage'> = (table, chance) => {
  const purseId = chance.pick(table.purses)?.id
  // One draw in three is a deposit, and so is each one while nothing is stored at the mill, since
  // there would be nothing to take out.
  const isDeposit = chance.below(3) === 0 || !table.holdings.some((holding) => isStoredAt(holding, 'mill'))
  // A deposit comes from the picked purse's own items; a withdrawal may ask for whatever is stored
  // at the mill, whoever picked it.
  const lot = chance.pick(
    table.holdings.filter(
      (holding) => holding.kind === 'item' && (isDeposit ? holding.purseId === purseId : isStoredAt(holding, 'mill')),
    ),
  )
  // An approved request settles quantity and purse, and its id goes along. Without one the
  // quantity runs from 1 to the size of the lot, 9 at most: a lot of 4 gives 1 to 4, and no lot
  // gives 1.
  const approved = atMill(table).wishes.find((wish) => wish.status === 'approved' && wish.holdingId === lot?.id)
  return {
    kind: 'estate-storage',
    propertyId: 'mill',
    holdingId: lot?.id,
    quantity: approved?.quantity ?? 1 + chance.below(Math.min(9, lot?.quantity ?? 1)),
    direction: isDeposit ? 'deposit' : 'withdraw',
    purseId: approved?.purseId ?? purseId,
    donate: chance.below(3) === 0,
    ...(isDeposit && lot?.weight === undefined && { weight: chance.below(5) }),
    ...(approved && { approvalId: approved.id }),
  }
}

/**
 * A decision named twice is drawn twice as often: 'approved', 'approved', 'denied' approves two
 * times in three. Each call returns a new function, so marking one for players leaves the other as
 * it is.
 */
const decide =
  (...decisions: ('approved' | 'denied' | 'cancelled')[]): CommandMaker<'estate-withdrawal-review'> =>
  (table, chance) => {
    const wish = chance.pick(atMill(table).wishes)
    const status = chance.pick(decisions)
    return {
      kind: 'estate-withdrawal-review',
      requestId: wish?.id,
      before: canonicalJson(wish),
      status,
      reason: '',
    }
  }

const someProject = (table: CampaignTable, chance: Chance) => {
  const workers = table.purses.filter(({ kind }) => kind === 'character')
  // One or two different characters, fewer if the table has fewer, with a share of 1 to 60 each.
  const assignments = chance.some(workers, 2).map(({ id: purseId }) => ({ purseId, share: 1 + chance.below(60) }))
  return barnJob({
    id: `project-${chance.below(1_000_000)}`,
    purseId: chance.pick(table.purses)?.id ?? '',
    assignments,
  })
}

/** How properties are set up, and what is stored and built there. */
export const randomEstateCommands = [
  ({ journal }, chance) => {
    const { templates } = readPropertyOperations(journal.propertyOperations)
    const ship = { ...millTemplate, key: 'mill-ship', recipes: [], ship: defaultShipConfig() }
    // The key is drawn anew for each template looked at, so one that fits may be passed over. Then
    // `before` is null and the ship template is offered as a new one, even if it is there already.
    const before = templates.find(({ key }) => key === chance.pick(['works', 'mill-ship'])) ?? null
    const template = before ? { ...before, name: `Template ${chance.below(9)}` } : ship
    return { kind: 'estate-template', before, template, materials: [] }
  },
  (table, chance) => {
    const before = atMill(table).site
    const capacityWeight = chance.below(3) ? null : chance.below(900)
    const rules = {
      access: 'selected' as const,
      accessPurseIds: ['ana', 'ben'],
      withdrawalApproval: chance.below(3) > 0,
    }
    // Spreading a missing site gives nothing, so the command then holds just the capacity and the
    // rules.
    return { kind: 'estate-site', before, site: { ...before, capacityWeight, ...rules } }
  },
  (table, chance) => {
    const farms = table.holdings.filter(({ name, kind }) => kind === 'property' && name.startsWith('Farm'))
    // A farm counts here if it is a single one and isn't run yet; a holding with a quantity of 2
    // is passed over.
    const propertyId = chance.pick(farms.filter(({ id, quantity }) => quantity === 1 && !isRun(table, id)))?.id
    return { kind: 'estate-ship-setup', propertyId, templateKey: 'mill-ship', attachments: [] }
  },
  (table, chance) => ({ ...moveGoods(table, chance), override: true }),
  besideParty(moveGoods),
  byPlayersAlone(moveGoods),
  decide('approved', 'approved', 'denied'),
  byPlayersAlone(decide('cancelled')),
  byPlayersAlone((table, chance) => ({ kind: 'estate-job', before: null, job: someProject(table, chance) })),
  (table, chance) => {
    const before = chance.pick(atMill(table).jobs)
    // An active job is paused. One in another state may be started, denied, or sent as paused
    // again, which changes nothing for a paused one.
    const status = before?.status === 'active' ? 'paused' : chance.pick(['active', 'paused', 'denied'] as const)
    return { kind: 'estate-job', before, job: { ...before, status } }
  },
  (table, chance) => {
    const before = chance.pick(atMill(table).jobs)
    // Stage 0 or 1 and progress from 0 to 299 go along with 'complete' as well as with 'adjust'.
    const fix = { stage: chance.below(2), progress: chance.below(300), reason: 'As it goes' }
    return {
      kind: 'estate-job-resolution',
      jobId: before?.id,
      before,
      action: chance.pick(['adjust', 'complete']),
      ...fix,
    }
  },
] as const satisfies readonly CommandMaker[]
