/**
 * Words the actions that move a project between states, pairing a label with a tip on its
 * consequence, such as suspend and suspendTip. The tips state what becomes blocked, so they have
 * to follow the rules that are enforced.
 */
export default {
  start: 'Start',
  startTip: 'The actual start date will be recorded, and members can update progress and log timesheets',
  suspend: 'Suspend',
  suspendTip: 'Task progress and material issues are not allowed while suspended',
  finish: 'Finish',
  finishTip: 'Timesheets, expenses and material issues are no longer allowed after finishing',
  resume: 'Resume',
  resumeTip: 'The project will return to In Progress',
  close: 'Close',
  closeTip: 'The project can no longer be modified after closing',
}
