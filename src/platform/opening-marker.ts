import { anybodysKey } from './device-values.ts'
/** Kept by a window that has been through the opening screen: who has just come in gets more time on the Desk. */
export const openingMarker = anybodysKey('velto.dawn.v1')
