#pragma once

/// The header fields of a request or an answer, in their order. Names are found whatever their case.
class Headers {
public:
    struct Field {
        QString name;
        QString value;
        bool operator==(const Field &) const = default;
    };

    /// Both throw URLError, and change nothing, when a line break or NUL would smuggle in another field.
    void set(const QString &name, const QString &value);
    void add(const QString &name, const QString &value);

    /// Null when there is none; several values of one name are joined with commas.
    QString value(const QString &name) const;

    auto begin() const { return fields_.begin(); }
    auto end() const { return fields_.end(); }
    bool operator==(const Headers &) const = default;

private:
    QList<Field> fields_;
};
