/** For what is no sentence, such as "5 sp" or a name for programs: phones make "5 so" of it otherwise, and capitals. */
export const asTyped = { autoCapitalize: 'none', autoCorrect: 'off', autoComplete: 'off', spellCheck: false } as const
