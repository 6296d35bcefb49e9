// The editing history as screen state. What runs after a dialog or a pause reads the present state, not an older one.

import { useCallback, useRef, useState } from 'react'
import { type HistoryAction, historyReducer, type PdfHistory } from '../../pdf'

export function useHistory(start: () => PdfHistory) {
  const [history, setHistory] = useState(start)
  const latest = useRef(history)
  const dispatch = useCallback((action: HistoryAction) => {
    latest.current = historyReducer(latest.current, action)
    setHistory(latest.current)
  }, [])
  return { history, latest, dispatch }
}
