// Solver on screen.

import './solver.css'

export { SOLVER_DIALOG } from './SolverDialog'
