import { Component, type ReactNode } from 'react';

interface DrawSafelyProps {
  children: ReactNode;
  /** What stands there if the content cannot be drawn. */
  instead?: ReactNode;
}

/** Around a page or a row: when it fails to draw, its place stays empty and the rest of the app goes on. */
export class DrawSafely extends Component<DrawSafelyProps, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    return this.state.hasFailed ? this.props.instead : this.props.children;
  }
}
