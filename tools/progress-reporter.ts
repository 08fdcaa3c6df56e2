import { DefaultReporter, type TestModule, type TestSpecification } from 'vitest/node'

const pause = 15_000

/** Tells now and then how far a long run is, in plain lines; what fails is told at its end. */
export default class ProgressReporter extends DefaultReporter {
  private readonly running = new Map<string, string>()
  private total = 0
  private done = 0
  private failed = 0
  private timer?: NodeJS.Timeout

  constructor() {
    super({ summary: false })
  }

  override onTestRunStart(specifications: readonly TestSpecification[]) {
    super.onTestRunStart(specifications)
    this.total = specifications.length
    this.timer = setInterval(() => this.tell(), pause)
  }

  override onTestModuleQueued({ id, relativeModuleId }: TestModule) {
    this.running.set(id, relativeModuleId)
  }

  override onTestModuleEnd(module: TestModule) {
    super.onTestModuleEnd(module)
    this.running.delete(module.id)
    this.done += 1
    if (module.state() === 'failed') this.failed += 1
  }

  override onTestRunEnd(...results: Parameters<DefaultReporter['onTestRunEnd']>) {
    clearInterval(this.timer)
    super.onTestRunEnd(...results)
  }

  /** A line for each file would be too many. */
  override printTestModule() {}

  private tell() {
    const failed = this.failed > 0 ? `, ${this.failed} failed` : ''
    // The oldest first: what keeps the run waiting.
    const [first = 'the next files', ...others] = this.running.values()
    const more = others.length > 0 ? ` and ${others.length} more` : ''
    this.log(`${this.done} of ${this.total} files done${failed}. Running: ${first}${more}`)
  }
}
