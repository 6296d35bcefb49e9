// A screen that fails to draw says so, and offers itself again, where React alone would leave an empty window.
import { Component, type ReactNode } from 'react'
import { tr } from '../i18n'

interface BoundaryProps {
  children: ReactNode
  /** Before it is drawn anew. */
  onRetry?: () => void | Promise<void>
  /** Another way out, with its label. */
  onLeave?: () => void
  leaveLabel?: string
}

export class Boundary extends Component<BoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override componentDidCatch(error: unknown) {
    console.error('[screen]', error)
  }

  private draw = () => this.setState({ hasFailed: false })

  private end = (next?: () => void | Promise<void>) => {
    const going = next?.()
    if (going) void going.then(this.draw)
    else this.draw()
  }

  override render() {
    const { children, onRetry, onLeave, leaveLabel = 'الرجوع إلى المستندات' } = this.props
    if (!this.state.hasFailed) return children
    return (
      <main className="failed-screen" role="alert">
        <h1>{tr('تعذّر عرض هذه الشاشة')}</h1>
        <p>{tr('حدث خطأ أثناء رسمها. ما حُفظ على هذا الجهاز باقٍ كما هو.')}</p>
        <div className="modal-actions">
          <button type="button" className="btn primary" autoFocus onClick={() => this.end(onRetry)}>
            {tr('عرضها من جديد')}
          </button>
          {onLeave && (
            <button type="button" className="btn" onClick={() => this.end(onLeave)}>
              {tr(leaveLabel)}
            </button>
          )}
        </div>
      </main>
    )
  }
}
