/*
 * A sentence for people in the Android app, sending them to a web browser at the website's address
 * for the player display.
 */
import { appOrigins } from '#platform/app-origins.ts'

export const tvDisplayAndroidNote = `In the Android app the TV / player display doesn't open. Open this campaign in a web browser (${appOrigins.website} on a computer or tablet connected to the TV; a device campaign needs a copy imported there first), then choose Player display.`
