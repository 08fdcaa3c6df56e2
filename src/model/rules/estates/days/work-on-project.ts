/*
 * Moves a property project on by a day or an evening. workOnProject first checks that the stage
 * may go on, then work counts and pays the labor, and endStage follows once the stage's labor is
 * complete. Labor is counted in hundredths of a day, so a stage of 3 labor days is full at 300. A
 * refusal at any of these steps ends up as the job's blocked status and message.
 */
import { derivedId } from '../../../base/derived-id.ts'
import { attempt, must, refuse } from '../../../base/refusal.ts'
import { countOf } from '../../../base/text.ts'
import type { EstateStaff } from '../../../records/estates/estate-staff.ts'
import type { PropertyJob } from '../../../records/estates/property-job.ts'
import type { RecipeStage } from '../../../records/estates/property-recipe.ts'
import { minutesOfDay } from '../../finance/campaign-minute.ts'
import { shipWorkBlocker } from '../../fleet/ship-work.ts'
import { finishProject } from '../finish-project.ts'
import { laborCost } from '../job-quote.ts'
import { jobStages } from '../job-stages.ts'
import { standstill } from '../operating-readiness.ts'
import { payFromAccount } from '../pay-from-account.ts'
import { remedied } from '../remedies.ts'
import { consumeMaterials, reserveStageMaterials } from '../stage-materials.ts'
import { assertWithinBudget, type EstateDay, managerFor, rulesOf, runsByItself, siteOf } from './estate-day.ts'

/** What the people at a project get done, in hundredths of a day's work. */
interface Progress {
  own: number
  hired: number
  /** Minutes that don't make a hundredth yet. */
  ownLeft: number
  hiredLeft: number
}

/** Lets a project go on for a day, or for the hours of an evening. What holds it up is tried again with the next ones. */
export function workOnProject(today: EstateDay, job: PropertyJob): void {
  const { evening } = today
  // Whoever works there is on an adventure: its hours hold up nothing at home.
  if (evening && !evening.allowDowntime && job.paidWorkers === 0 && job.assignments.length > 0) return
  const held = attempt(() => {
    const stage = jobStages(job)[job.stage] ?? refuse('This operation needs DM review.')
    assertMayGoOn(today, job, stage)
    if (work(today, job, stage) && job.progress >= stage.laborDays * 100) endStage(today, job)
    return job
  })
  if (typeof held === 'string') Object.assign(job, { status: 'blocked', message: held })
}

function assertMayGoOn(today: EstateDay, job: PropertyJob, { requirement }: RecipeStage): void {
  const { draft, operations, goods, day, evening } = today
  const blocker = shipWorkBlocker(draft.journal.fleet, job)
  if (blocker) refuse(blocker)
  const site = siteOf(today, job.propertyId)
  if (!site?.enabled) refuse('Property operations are disabled.')
  must(
    !job.recipe.output || !standstill(operations, rulesOf(today), site, goods.find(job.propertyId)),
    remedied('Production needs a usable property, required operating staff and settled wages / upkeep.'),
  )
  must(requirement === '' || job.approvedChecks, 'DM approval of tools, skills or checks is required.')
  // The evening's receipt id keeps several evenings of one day, and the day itself, apart.
  const prefix = derivedId(job.id, `-day-${day}${evening ? `-${evening.receiptId}` : ''}`)
  // Where materials can't be reserved, the reason is read from the job's message.
  if (!reserveStageMaterials(today, job, prefix)) refuse(job.message)
}

/** Who looks after a project while the party is elsewhere. Nobody pays contractors there without one. */
function overseer(today: EstateDay, { propertyId, paidWorkers }: PropertyJob): EstateStaff | undefined {
  // With the party present there is no manager to return, so work checks no spending cap.
  if (today.isAt(propertyId)) return undefined
  const manager = managerFor(today, propertyId, 'projects')
  const site = siteOf(today, propertyId)
  must(
    paidWorkers === 0 || (manager && site && runsByItself(today, site)),
    remedied('Paid work away from the party requires an authorized, paid manager.'),
  )
  return manager
}

/** Whether anything was done, or is done already. Somebody's first minutes only count towards the next hours. */
function work(today: EstateDay, job: PropertyJob, stage: RecipeStage): boolean {
  const { day, evening, isAt, workDays } = today
  const { id, propertyId, purseId, paidWorkers } = job
  const manager = overseer(today, job)
  const workers =
    evening && !evening.allowDowntime ? [] : job.assignments.filter((each) => isAt(propertyId, each.purseId))
  const share = workers.reduce((sum, worker) => sum + worker.share, 0)
  const { own, hired, ownLeft, hiredLeft } = progressOf(today, job, share)
  const whole = stage.laborDays * 100
  // Own work fills the stage first and contractors are paid only for the rest. At 250 of 300, with
  // 30 own and 100 hired, 50 are done and 20 of them paid.
  const done = Math.min(whole - job.progress, own + hired)
  const paid = Math.max(0, done - own)
  // The price is the difference between two running totals, so rounding in laborCost can't add up
  // over many small steps.
  const copper = laborCost(stage, job.paidProgress + paid) - laborCost(stage, job.paidProgress)
  if (manager)
    assertWithinBudget(
      manager,
      day,
      copper,
      remedied("Remote contractor work exceeds the manager's authorized spending cap."),
    )
  // A stage may be full already if its end was refused before. Then nothing is done or charged,
  // and workOnProject tries the end again.
  const isFull = job.progress >= whole
  must(
    done > 0 || isFull || (evening && share + paidWorkers > 0),
    'Assign workers at this location or hire contractors.',
  )

  const summary = `Property work: ${job.name} (${stage.name}), day ${day}`
  const lineId = derivedId(id, `-labor-${day}${evening ? `-${evening.receiptId}` : ''}`)
  // Payment comes before any change to progress: if it refuses, the job has not advanced.
  payFromAccount(today, { id: lineId, purseId, copper, summary })
  if (manager) manager.budgetSpentCopper += copper
  if (evening) Object.assign(job, { characterWorkRemainder: ownLeft, paidWorkRemainder: hiredLeft })
  else
    for (const worker of workers) {
      // What the characters did is split by share: 30 hundredths among shares of 20 and 10 give
      // 0.2 and 0.1 days.
      const days = (Math.min(done, own) * worker.share) / share / 100
      workDays.set(worker.purseId, (workDays.get(worker.purseId) ?? 0) + days)
    }
  job.status = 'active'
  if (done === 0 && !isFull) {
    job.message = 'Partial labor recorded; work continues at the next approved time advance.'
    return false
  }
  job.progress += done
  job.paidProgress += paid
  job.paidCopper += copper
  job.message = `${stage.name}: ${job.progress / 100}/${countOf(stage.laborDays, 'labor day')}.`
  return true
}

/** Characters' own work counts first: it costs nothing. */
function progressOf({ evening }: EstateDay, job: PropertyJob, share: number): Progress {
  if (!evening) return { own: share, hired: job.paidWorkers * 100, ownLeft: 0, hiredLeft: 0 }
  // The remainders are hundredths times minutes, not plain minutes. If a day has 1,440 minutes, a
  // share of 100 over 240 minutes makes 24,000: 16 hundredths, with 960 carried over to the next
  // evening.
  const own = share * evening.minutes + (job.characterWorkRemainder ?? 0)
  const hired = job.paidWorkers * 100 * evening.minutes + (job.paidWorkRemainder ?? 0)
  return {
    own: Math.floor(own / minutesOfDay),
    hired: Math.floor(hired / minutesOfDay),
    ownLeft: own % minutesOfDay,
    hiredLeft: hired % minutesOfDay,
  }
}

function endStage(today: EstateDay, job: PropertyJob): void {
  const next = jobStages(job)[job.stage + 1]
  if (next) {
    // Materials are consumed while the job still stands at the stage that ends. The last stage
    // doesn't come through here but goes to finishProject.
    consumeMaterials(today, job)
    Object.assign(job, { stage: job.stage + 1, progress: 0, paidProgress: 0, message: `Ready for ${next.name}.` })
    // Leftover minutes belong to the ended stage and must not count towards the next.
    delete job.characterWorkRemainder
    delete job.paidWorkRemainder
    return
  }
  finishProject(today, job, {
    message: 'Completed through approved downtime.',
    notes: `Produced by ${job.name}; approved day ${today.day}.`,
  })
  today.notices.push({ propertyId: job.propertyId, summary: `${job.name} completed on day ${today.day}.` })
}
