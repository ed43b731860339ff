import { Fragment } from 'react';
import * as m from '#messages';
import type { WeakTopicStat } from '../../data/study-records.ts';
import { Button } from '../../kit/Button.tsx';
import { Meter } from '../../kit/Choice.tsx';
import { DisclosureSummary } from '../../kit/Page.tsx';
import styles from './questions.module.css';
import { weakTopicsToPractice } from './weak-topics.ts';

interface WeakTopicsPanelProps {
  stats: WeakTopicStat[];
  onPractice(topics: string[]): void;
}

export function WeakTopicsPanel({ stats, onPractice }: WeakTopicsPanelProps) {
  const weak = weakTopicsToPractice(stats);
  if (!weak.length) return null;
  return (
    <details className={styles.weak}>
      <DisclosureSummary>
        {weak.length === 1
          ? m.study_mastery_weak_count_one()
          : m.study_mastery_weak_count_other({ count: weak.length })}
      </DisclosureSummary>
      <div className={styles.topics}>
        {weak.map(({ topic, attempts, correct, accuracy }) => {
          const percent = Math.round(accuracy * 100);
          return (
            <Fragment key={topic}>
              <span>{topic}</span>
              <Meter
                label={`${topic} ${percent}%`}
                percent={percent}
                className={accuracy < 0.5 ? styles.alarm : styles.warning}
              />
              <span>{percent}%</span>
              <small>{m.study_mastery_correct({ correct, attempts })}</small>
            </Fragment>
          );
        })}
        <Button variant="outline" size="sm" onClick={() => onPractice(weak.map(({ topic }) => topic))}>
          {m.study_mastery_practice()}
        </Button>
      </div>
    </details>
  );
}
