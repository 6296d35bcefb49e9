// What keys and buttons ask for while pages are being changed: it is done as soon as that has ended.

import { useEffect, useReducer, useRef } from 'react'

interface Action {
  run: () => unknown
  isFree: boolean // it can run now
}

/** Answers a function for each action that runs it now or in its turn. */
export function useInTurn<Name extends string>(actions: Record<Name, Action>): (name: Name) => () => void {
  const waiting = useRef<Name[]>([])
  const [, goOn] = useReducer((turn: number) => turn + 1, 0)
  useEffect(() => {
    const [name] = waiting.current
    if (!name || !actions[name].isFree) return
    waiting.current.shift()
    actions[name].run()
    goOn()
  })
  return name => () => {
    waiting.current.push(name)
    goOn()
  }
}
