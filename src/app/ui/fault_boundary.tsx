import { Component, type ReactNode } from 'react';
import { Button } from './button';
import { EmptyState } from './status';

interface FaultBoundaryProps {
  /** Leaves what is shown; absent where there is nothing to go back to. */
  onBack?: () => void;
  children: ReactNode;
}

/**
 * Keeps a page that fails from taking the whole application with it. Mostly its code could not be loaded: the network
 * is away, or the server has a newer version by now.
 */
export class FaultBoundary extends Component<FaultBoundaryProps, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError = () => ({ failed: true });

  override render() {
    const { onBack, children } = this.props;
    if (!this.state.failed) return children;
    const action = (
      <>
        <Button kind="primary" onClick={() => location.reload()}>
          重新加载
        </Button>
        {onBack && <Button onClick={onBack}>返回</Button>}
      </>
    );
    return <EmptyState icon="warning" title="页面加载失败" text="请检查网络连接后重试" action={action} />;
  }
}
