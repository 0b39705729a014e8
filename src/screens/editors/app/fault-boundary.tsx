// Keeps a fault inside the screen where it happened: the others go on, and the
// latest edits stay where they are, outside the screen.

import { Component, type ReactNode } from "react";
import { QuietPanel } from "../../look/quiet-panel";

export class FaultBoundary extends Component<{ children: ReactNode }, { isBroken: boolean }> {
  override state = { isBroken: false };

  static getDerivedStateFromError() {
    return { isBroken: true };
  }

  override render() {
    if (!this.state.isBroken) return this.props.children;
    return (
      <QuietPanel>
        This screen has stopped. Your work is safe.{" "}
        <button type="button" onClick={() => this.setState({ isBroken: false })}>
          Show it again
        </button>
      </QuietPanel>
    );
  }
}
