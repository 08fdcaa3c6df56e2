import { buy } from './buy.ts'
import { paymentDecision, paymentRequest } from './payment-request.ts'
import { post } from './post.ts'
import { restock } from './restock.ts'
import { coinExchange, setCoins } from './set-coins.ts'

/** Everything that moves money and goods between accounts, shops and the market. */
export const moneyCommands = [buy, post, setCoins, coinExchange, paymentRequest, paymentDecision, restock] as const
