import { Generator, getConfig } from '@tanstack/router-generator'

/** The build makes the tree of the routes, too. The type check needs it sooner, or it wouldn't know a new route. */
await new Generator({ config: getConfig(), root: process.cwd() }).run()
