import { Component, type ReactNode } from 'react';

interface DrawSafelyProps {
  children: ReactNode;
  /** Is shown if the content cannot be drawn. */
  instead?: ReactNode;
}

/** Stands around a page or a row. If that cannot be drawn, its place stays empty and the rest of the app goes on. */
export class DrawSafely extends Component<DrawSafelyProps, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    return this.state.hasFailed ? this.props.instead : this.props.children;
  }
}
