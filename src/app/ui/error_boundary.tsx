import { Component, type ReactNode } from 'react';
import { Button } from './button';
import { EmptyState } from './status';

interface ErrorBoundaryProps {
  /** What stands in place of a part that failed; `retry` shows the part anew. */
  fallback: (retry: () => void) => ReactNode;
  children: ReactNode;
}

/** Keeps a part that fails while it is drawn from taking what stands around it with it. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError = () => ({ failed: true });

  override render() {
    const { fallback, children } = this.props;
    return this.state.failed ? fallback(() => this.setState({ failed: false })) : children;
  }
}

interface PageBoundaryProps {
  /** Leaves what is shown; absent where there is nothing to go back to. */
  onBack?: () => void;
  children: ReactNode;
}

/**
 * Around a whole page. Mostly its code could not be loaded: the network is away, or the server has a newer version by
 * now.
 */
export function PageBoundary({ onBack, children }: PageBoundaryProps) {
  const action = (
    <>
      <Button kind="primary" onClick={() => location.reload()}>
        重新加载
      </Button>
      {onBack && <Button onClick={onBack}>返回</Button>}
    </>
  );
  const failure = <EmptyState icon="warning" title="页面加载失败" text="请检查网络连接后重试" action={action} />;
  return <ErrorBoundary fallback={() => failure}>{children}</ErrorBoundary>;
}
