import { downtimeApply, downtimeCancel, downtimePlan, downtimePreference } from './downtime.ts'
import { bankRepay, financeLoan, financeRepay, financeTerms } from './loans.ts'
import { financeArrears, financeRule, financeRuleDelete, financeWriteOff, propertyPlan } from './schedules.ts'
import { session } from './session.ts'
import { sessionTime } from './session-time.ts'

/** Everything that happens between the evenings of play, and the evenings themselves. */
export const financeCommands = [
  financeLoan,
  financeTerms,
  financeRepay,
  bankRepay,
  financeRule,
  financeRuleDelete,
  financeArrears,
  financeWriteOff,
  propertyPlan,
  downtimePreference,
  downtimePlan,
  downtimeCancel,
  downtimeApply,
  session,
  sessionTime,
] as const
