import { tradeSeasonApprove, tradeSeasonCancel, tradeSeasonPlan } from './seasons.ts'

/** Prices that turn with the seasons. */
export const seasonCommands = [tradeSeasonPlan, tradeSeasonCancel, tradeSeasonApprove] as const
