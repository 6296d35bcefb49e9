// Scripts: small programs that a workbook keeps. One that runs reaches that workbook and nothing else.

export type { ScriptContext, ScriptResult } from './contract'
export { stepsToScript } from './recordedSteps'
export { prepareScripts, runScript } from './runScript'
export { BLANK_SCRIPT, GALLERY, type SampleScript } from './samples'
export { cleanScripts, nextScriptName, saveScript, scriptNamed, scriptsOf } from './store'
