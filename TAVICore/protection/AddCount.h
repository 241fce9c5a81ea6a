#pragma once

/// Adds to a count of blocked queries, which never falls and stops at the largest number.
inline void addCount(qint64 &count, qint64 more)
{
    if (more > 0 && qAddOverflow(count, more, &count))
        count = std::numeric_limits<qint64>::max();
}
