import { buy } from './buy.ts'

export const moneyCommands = [buy] as const
