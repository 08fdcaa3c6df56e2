/** The rules are most of the program, and no screen needs them to be drawn: they load behind the first one. */
export const loadEngine = () => import('./engine-parts.ts')
