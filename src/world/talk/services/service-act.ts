import type { ServiceOrder } from '#model/records/places/service-order.ts'

/** What choosing a reply does where services are had: first the words are said, and answered. */
export type ServiceAct = {
  said?: { text: string; tag?: string }
  answer?: string
} & (
  | { do: 'list-services' | 'order' | 'hire' | 'hear-rumours' | 'step-back' | 'leave-services' }
  | { do: 'open-provider'; providerId: string }
  | { do: 'choose-offer'; offerKey: string; routeKey?: string }
  | { do: 'collect' | 'withdraw'; order: ServiceOrder }
  | { do: 'choose-role'; roleKey: string }
  | { do: 'buy-rumour'; rumourId: string }
)
