/** Every device of a room holds at least so many of the newest lines, and asks for older ones when somebody reads them. */
export const newestLines = 500
