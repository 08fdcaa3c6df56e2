/** The surface a control lies on: the board, or a sheet of paper. Without one it follows its surroundings. */
export type Tone = 'dark' | 'paper'
