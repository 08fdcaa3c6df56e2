/** After so many seconds a session ends, however often it is used: the privacy page promises it. */
export const sessionLife = 30 * 24 * 60 * 60
